/** @jsxImportSource solid-js */
import { type JSX, useContext } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { appquery } from '@/lang/appquery';
import { UnexpectedError } from '@/u/shared/errors';
import { getPageName } from '../shared/links';
import { createElement, type ElementProps } from './createElement';
import { EditorContext } from './EditorContext';
import { ComponentProperty } from './properties';
import { placedStyling } from './styling';
import { ThumbnailContext } from './ThumbnailContext';

/** In the editor: a page of the app within a phone's view. */
function WebViewComponent(props: ElementProps & { pageName?: string }): JSX.Element {
  // The editor's preview goes before the one for thumbnails, and both contexts may be absent.
  const preview =
    useContext(EditorContext)?.webViewPreviewComponent ??
    useContext(ThumbnailContext)?.webViewPreviewComponent;
  // There is nothing to draw in its place, so a missing preview stops the component before any
  // node is made.
  if (!preview) throw new UnexpectedError('Missing WebView preview element');
  // Called inside the markup, so a new page name looks up its page again. Without a name, or with
  // an empty one, the preview is still drawn and gets undefined as its page.
  const page = () => (props.pageName ? appquery.get_page_by_name(props.pageName) : undefined);
  return (
    <div id={props.id} ref={props.ref} style={props.style} classList={props.classList}>
      <Dynamic component={preview} instance={props.instance} page={page()} />
    </div>
  );
}

export default createElement(WebViewComponent, undefined, (element) => ({
  properties: { pageName: new ComponentProperty(getPageName) },
  styles: placedStyling(element),
}));
