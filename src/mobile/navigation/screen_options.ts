import type { NativeStackNavigationOptions } from '@react-navigation/native-stack';
import { NOT_STATIC_PROP } from '@/constants/elements';
import { getAppBar } from '@/core/core_elements/shared/app_bar_utils';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';

/** What the stack has to know of a view. */
export type ScreenOptions = Pick<NativeStackNavigationOptions, 'statusBarHidden' | 'title'>;

export function screen_options(
  view: GenericElement,
  title: AuthorValue,
  show_status_bar: AuthorValue,
): ScreenOptions {
  // An iPhone asks the screen alone whether it has a status bar.
  const options = { statusBarHidden: !show_status_bar };
  // Where there is a bar, the title is its own matter.
  return getAppBar(view) ? options : { ...options, title: title ?? '' };
}

/** As they are before the view is drawn: whatever it tells later draws all screens of the stack again. */
export function first_options(view_id: string): ScreenOptions {
  const view = or_throw().app().page(view_id);
  if (!view?.exists()) return {};
  const fixed = (name: string) => {
    const value = view.get_styleable_static_property(name, true);
    return value === NOT_STATIC_PROP ? undefined : value;
  };
  return screen_options(view, fixed('title'), fixed('show_status_bar'));
}
