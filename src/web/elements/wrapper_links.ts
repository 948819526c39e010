import { on_phonegap } from '@/u/client/device';

/** In an app that wraps the page a link opens its present address in a window of its own. */
export function open_outside_wrapper(node: HTMLElement): void {
  if (!on_phonegap()) return;
  node.addEventListener('touchend', () => {
    const address = node.getAttribute('href');
    if (address) open(address, '_blank', 'location=yes,enableViewportScale=yes');
  });
  node.addEventListener('click', (event) => event.preventDefault());
}
