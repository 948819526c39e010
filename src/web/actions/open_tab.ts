/** Opens the address beside the page, which keeps the focus. */
export function open_tab(url: string): void {
  window.open(url, '_blank');
  window.focus();
}
