import { holder } from '@/lang/holder';
import { create } from '@/lang/nodes';
import { State } from './State';
import type { Style } from './Style';

/** A conditional state of a style. */
export class StyleState extends State {
  static override lang_constructor = 'StyleState';

  override context_element(): Style {
    return create('Style', holder(this.json));
  }
  // As of the element's state over the same place, so that both share one watcher.
  override toUniqueString(): string {
    return create('State', this.json).toUniqueString();
  }
}
