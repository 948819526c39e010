/*
 * Joins the shared container box to a horizontal list item's place.
 */
import { ContainerBox } from './ContainerBox';
import { list_part, places } from './list_parts';

export default list_part(ContainerBox, places.HorizontalListItem);
