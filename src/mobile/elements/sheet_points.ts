import { DEFAULT_SNAP_POINT, SNAP_PRESETS_TO_VALUE } from '@/constants/mobile';
import type { SnapPoint } from '@/core/core_elements/shared/sheets';
import { own } from '@/u/shared/k_object';

/** In points. */
interface Room {
  /** All that a sheet can have. */
  height: number;
  /** What this one needs to show all of its content; 0 until that is measured. */
  fit: number;
}

export interface SheetPoints {
  /** As the sheet takes them, lowest first. */
  snapPoints: (string | number)[];
  /** Where it opens. */
  index: number;
  /** A point in front of the others that only stands for closing: the sheet can be dragged there. */
  first_closes: boolean;
  /** What the highest point has, among those that no sheet can take, too. */
  highest: number;
}

const preset = (layout = ''): number | undefined => own(SNAP_PRESETS_TO_VALUE, layout);

function height_of({ snap_layout, snap_value = 0 }: SnapPoint, { height, fit }: Room): number {
  if (snap_layout === 'pixel') return snap_value;
  if (snap_layout === 'fit_content') return fit;
  const percent = snap_layout === 'percent' ? snap_value : preset(snap_layout);
  return ((percent ?? 0) * height) / 100;
}

export function validateSnapPoint({ snap_layout, snap_value }: SnapPoint, height: number): boolean {
  if (preset(snap_layout) !== undefined || snap_layout === 'fit_content') return true;
  const most = new Map([
    ['percent', 100],
    ['pixel', height],
  ]).get(snap_layout ?? '');
  return (
    most !== undefined && typeof snap_value === 'number' && snap_value >= 0 && snap_value <= most
  );
}

function formatFn({ snap_layout, snap_value = 0 }: SnapPoint, fit: number): string | number {
  if (snap_layout === 'pixel') return snap_value;
  // A sheet takes no point without any height.
  if (snap_layout === 'fit_content') return fit || 1;
  return `${preset(snap_layout) ?? snap_value}%`;
}

export function get_sheet_points(
  points: readonly SnapPoint[],
  default_point: SnapPoint,
  room: Room,
): SheetPoints {
  const sorted = [...points, default_point].sort((a, b) => height_of(a, room) - height_of(b, room));
  const highest = height_of(sorted.at(-1) as SnapPoint, room);
  const valid = sorted.filter((point) => validateSnapPoint(point, room.height));
  if (!valid.length) valid.push({ snap_layout: DEFAULT_SNAP_POINT });

  const snapPoints = valid.map((point) => formatFn(point, Math.min(room.fit, highest)));
  const index = Math.max(0, valid.indexOf(default_point));
  const first_closes = valid.findIndex((point) => point.snap_layout === 'fit_content') > index;
  return first_closes
    ? { snapPoints: [1, ...snapPoints], index: index + 1, first_closes, highest }
    : { snapPoints, index, first_closes, highest };
}
