import { createSignal } from 'solid-js';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** The page or view as the canvas shows it. */
export const [drawn, draw] = createSignal<WebElementInstance>();
