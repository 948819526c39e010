import { PAUSES_FOR_LOST_FILES } from '@/constants/time';

const tries = new WeakMap<Element, number>();

/** All icons of a set come in one file: when a bad network loses that, buttons have nothing on them. */
export function ask_for_lost_icons(): void {
  addEventListener(
    'error',
    ({ target }) => {
      if (!(target instanceof SVGUseElement)) return;
      const count = tries.get(target) ?? 0;
      tries.set(target, count + 1);
      const pause = PAUSES_FOR_LOST_FILES[count];
      // Written anew, an address is asked for anew.
      const ask = () => target.setAttribute('href', target.getAttribute('href') ?? '');
      if (pause) setTimeout(ask, pause);
    },
    true,
  );
}
