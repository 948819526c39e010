/*
 * Two nested watchers keep the address in step: the outer one follows the page's thing, the inner
 * one the slug of that thing. At most one inner watcher is followed at a time, held in a variable
 * that both callbacks share.
 */
import { get_data_to_send } from '@/core/core_elements/shared/slugs';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { Watcher } from '@/u/shared/async/autorun';

/** For web pages: their address follows the slug of the thing that it names. */
export function create_slug_watcher(): void {
  let followed: Watcher<AuthorValue> | undefined;
  Watcher(() => or_throw().pageparam.get()).on_value((thing: AuthorValue) => {
    followed?.destroy();
    followed = undefined;
    if (!thing || !or_throw().location.get_slug_in_url()) return;
    const watcher = Watcher(() => thing.child('Slug').get());
    // Set before the callback is attached, since the callback compares the two and would otherwise
    // ignore its own first value.
    followed = watcher;
    watcher.on_value((slug: string | null) => {
      if (watcher !== followed) return;
      put_in_address(slug || readable_name(thing));
      // Without a slug nothing is left to follow.
      if (!slug) watcher.destroy();
    });
  });
}

function readable_name(thing: AuthorValue): string {
  const { app, location } = or_throw();
  const page = app().get_page_by_name(location.get_underlying_page());
  return get_data_to_send(thing, page?.get_static_property('readable_field'));
}

function put_in_address(name: string): void {
  const { location } = or_throw();
  const { path = [], ...pieces } = location.get_pieces();
  // For "/book/emma" the path is ["book", "emma"], so index 1 holds the slug. An unchanged one
  // causes no write.
  if (path[1] === name) return;
  const url = location.format_pieces({ ...pieces, path: [path[0] ?? '', name, ...path.slice(2)] });
  location.set_url_without_refresh({ url });
}
