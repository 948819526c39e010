import type { ElementInstance } from '@/core/element_instance';
import type { WaitLooks } from '@/core/status_bar';
import { log } from '@/logger';
import type { WebElementInstance } from './instance/WebElementInstance';
// A stylesheet that failed to load would not be asked for again.
import 'nprogress/nprogress.css';
import 'spin.js/spin.css';
import './waits.css';

/**
 * The thin line at the top of a page, and the spinners in its elements. They load with the first key or
 * touch: by the time that somebody waits for something, there may be no network.
 */
export function load_waits_early(): void {
  const load = () => void Promise.all([import('nprogress'), import('spin.js')]).catch(() => {});
  for (const event of ['pointerdown', 'keydown']) addEventListener(event, load, { once: true });
}

type Line = typeof import('nprogress')['default'];
let line: Promise<Line | undefined> | undefined;

async function load_line(colour: string): Promise<Line> {
  const widget = await import('nprogress');
  const glow = `box-shadow: 0 0 10px ${colour}, 0 0 5px ${colour}`;
  const peg = `<div class="peg" style="${glow}"></div>`;
  const template = `<div class="bar" role="bar" style="background: ${colour}">${peg}</div>`;
  return widget.default.configure({ showSpinner: false, template });
}

const HIDDEN = 'kestro-hides-waits';

/** What is asked for while the widget loads is done in that order. */
const with_line = (use: (line: Line) => unknown): void => void line?.then((it) => it && use(it));

const spinner_options = {
  lines: 13,
  length: 10,
  width: 2,
  radius: 10,
  corners: 1,
  rotate: 0,
  direction: 1,
  speed: 1,
  className: 'spinner',
  zIndex: 2_000_000_000,
};

const node_of = (instance: ElementInstance) => (instance as WebElementInstance).drawn_node?.[0];

function place_spinner(instance: ElementInstance, node: HTMLElement) {
  const { element } = instance;
  const lowest = element.is_responsive_v1() ? 50 : 100;
  const height = Math.max(element.get_height() || 0, node.offsetHeight);
  const top = Math.min(height / 2 - 10, lowest);
  return { top: `${top}px`, left: `${node.offsetWidth / 2 - 25}px` };
}

export const wait_looks: WaitLooks = {
  line: {
    start(colour) {
      line ??= load_line(colour).catch((failure) => {
        line = undefined;
        log(failure);
        return undefined;
      });
      with_line((it) => it.start());
    },
    move: (fraction) => with_line((it) => it.set(fraction)),
    finish: () => with_line((it) => it.done()),
    show: (is_shown) => document.documentElement.classList.toggle(HIDDEN, !is_shown),
    is_visible: () => !!document.getElementById('nprogress')?.offsetParent,
  },
  has_node: (instance) => !!node_of(instance),
  spin(instance, color) {
    const node = node_of(instance);
    if (!node) return undefined;
    let stop: (() => void) | undefined;
    let is_wanted = true;
    import('spin.js').then(({ Spinner }) => {
      if (!is_wanted) return;
      const options = { ...spinner_options, ...place_spinner(instance, node), color };
      const spinner = new Spinner(options).spin(node);
      stop = () => spinner.stop();
    }, log);
    return () => {
      is_wanted = false;
      stop?.();
    };
  },
};
