/**
 * Tries the parser itself, so a bare number passes and empty text fails.
 */
export function is_json_text(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}
