import { AppState } from 'react-native';

/** Tells each time that the user leaves the app (false) or comes back to it (true). */
export function on_visibility_change(listener: (is_visible: boolean) => void): void {
  let was_visible = true;
  AppState.addEventListener('change', (state) => {
    // Between the two the app is "inactive", also while only a call or a menu covers it.
    const is_visible = state === 'active' || (state === 'inactive' && was_visible);
    if (is_visible === was_visible) return;
    was_visible = is_visible;
    listener(is_visible);
  });
}
