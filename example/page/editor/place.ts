import { router } from '@/editor/router';

/* What the author looks at stands in the page's address. */

export const read = (name: string) => router().getEditorSearchParam(name);
export const go = (changes: Record<string, string | null>) =>
  router().setEditorSearchParams(changes);

export function open_tab(tab: string): void {
  const { editorLocation, getParameterUpdates } = router();
  if (editorLocation && read('tab')) go(getParameterUpdates(editorLocation, 'tab', tab));
  else go({ tab });
}
