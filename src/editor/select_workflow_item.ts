import { router } from './router';

/** Milliseconds. */
const LOOK_EVERY = 10;
const MAX_LOOKS = 1000;

/** Opens the workflow item, and hands over its nodes once the editor has drawn it. */
export function selectWorkflowItem(id: string, callback: (nodes: HTMLElement[]) => void): void {
  router().navigateToWfItem(id);
  let looks = 0;
  const timer = setInterval(() => {
    const nodes = document.querySelectorAll<HTMLElement>(`[data-id="${CSS.escape(id)}"]`);
    looks++;
    if (nodes.length || looks === MAX_LOOKS) clearInterval(timer);
    if (nodes.length) callback([...nodes]);
  }, LOOK_EVERY);
}
