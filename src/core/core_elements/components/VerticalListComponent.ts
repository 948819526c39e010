/*
 * Makes the vertical list by calling the shared list factory with false.
 */
import { list_component } from './ListComponent';

export default list_component(false);
