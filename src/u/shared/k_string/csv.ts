import { on_native_app } from '@/u/shared/run_environment';

/** The names in the first line, or nothing when the text is blank. */
export function get_columns_header(
  csv: string | null | undefined,
  separator = ',',
  remove_quotes = false,
): string[] | undefined {
  const text = csv?.trim();
  if (!text) return undefined;
  const cells = (text.split('\n', 1)[0] ?? '').split(separator);
  return remove_quotes ? cells.map((cell) => cell.replaceAll('"', '')) : cells;
}

/** Offers the text as a file, where there is a page to offer it on. */
export function csv_to_downloadable_file(name: string, csv: string): void {
  // On a phone start-up makes an empty document.
  if (on_native_app() || typeof document === 'undefined') return;
  const file = new Blob([csv], { type: 'text/csv' });
  const file_name = name.endsWith('.csv') ? name : `${name}.csv`;
  const legacy = navigator as { msSaveOrOpenBlob?(file: Blob, name: string): void };
  if (legacy.msSaveOrOpenBlob) {
    setTimeout(() => legacy.msSaveOrOpenBlob?.(file, file_name), 1000);
    return;
  }
  const link = document.createElement('a');
  link.className = 'fake-link-to-trigger-a-download';
  link.rel = 'noopener';
  link.download = file_name;
  link.href = URL.createObjectURL(file);
  document.body.appendChild(link);
  link.click();
  document.body.removeChild(link);
  setTimeout(() => URL.revokeObjectURL(link.href), 5000);
}
