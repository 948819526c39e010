import type { AuthorValue } from '@/lang/contracts/values';
import { optional_pause } from './async/k_fiber';
import { cast_to_string } from './k_string/edits';

/**
 * Each row writes its own values in its own order: rows must share the keys of the first one, whose
 * names make the header. Without quotes a value is written as it is, separators included.
 */
export function json_to_csv(
  rows: AuthorValue,
  separator = ',',
  with_header = true,
  with_quotes = false,
  period = 100,
): string {
  const list: Array<Record<string, unknown>> = typeof rows === 'object' ? rows : JSON.parse(rows);
  const line = (cells: unknown[]) =>
    `${cells
      .map(cast_to_string)
      .map((text) => (with_quotes ? `"${text.replaceAll('"', '""')}"` : text))
      .join(separator)}\n`;

  let csv = with_header ? line(Object.keys(list[0] ?? {})) : '';
  list.forEach((row, index) => {
    if (index % period === 0) optional_pause();
    csv += line(Object.values(row));
  });
  return csv;
}
