export const ElevationLevel = {
  None: 'none',
  Level1: 'L1',
  Level2: 'L2',
  Level3: 'L3',
  Level4: 'L4',
  Level5: 'L5',
} as const;
export type ElevationLevel = (typeof ElevationLevel)[keyof typeof ElevationLevel];

/** In pixels. */
interface Shadow {
  horizontal: number;
  vertical: number;
  blur: number;
  spread: number;
}

/** How far down a shadow falls, and how far it blurs. */
const depths = new Map<unknown, number>([
  ['L1', 1],
  ['L2', 3],
  ['L3', 6],
  ['L4', 8],
  ['L5', 12],
]);

/** The shadow of a level on mobile views; anything that is no level casts none. */
export function shadow_of_level(level: unknown): Shadow {
  const depth = depths.get(level) ?? 0;
  return { horizontal: 0, vertical: depth, blur: depth, spread: 0 };
}

/** Of all shadows that want to show on one node, the one of the highest priority does. */
export const OutlinePriority = { Lowest: 1, Low: 2, Medium: 3, High: 4, Highest: 5 } as const;
