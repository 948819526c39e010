import { warn } from '@/logger';
import { for_phones, is_misread } from './phone_script';
import { open_store } from './store';

/** To write a large library anew takes a second, so what was made is kept for the next start. */
const kept = open_store('phone-scripts');
const MOST_KEPT = 200;
const BEHIND_ORIGINAL = '\n// For phones:\n';

export function new_function(parameters: string, body: string) {
  if (!is_misread(body)) return new Function(parameters, body);
  // As a whole function, since a block may name something as a parameter is named.
  return new Function(script_for_phones(`return function (${parameters}) {${body}\n}`))();
}

function script_for_phones(code: string): string {
  const [, name = ''] = /\/\/# sourceURL=(.*)/.exec(code) ?? [];
  const original = code + BEHIND_ORIGINAL;
  const known = kept.getItem(name);
  if (known?.startsWith(original)) return known.slice(original.length);
  const made = for_phones(code);
  keep(name, original + made);
  return made;
}

/** A store that is full costs the next start a second, nothing else. */
function keep(name: string, text: string): void {
  try {
    // Plugins that are gone have left theirs.
    if (kept.getAllKeys().length >= MOST_KEPT) kept.clear();
    kept.setItem(name, text);
  } catch (err) {
    warn('The device has no room for code that was written anew', { name, err });
  }
}
