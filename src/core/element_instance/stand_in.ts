import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { UnexpectedError } from '@/u/shared/errors';
import { ElementInstance } from '.';

const refusal = new UnexpectedError('Asked of an element that nobody has opened');

/**
 * In place of the instances that an element will have: it tells what they all have in common. Whoever
 * asks for something that can change gets no further, so no data are read and no server is asked.
 */
export class StandIn extends ElementInstance {
  constructor(element: GenericElement, above?: StandIn) {
    super(element, 'run');
    this._parent = above;
  }
  override refuse(): never {
    throw refusal;
  }
  override state(_name: string, _value?: AuthorValue): AuthorValue {
    return this.refuse();
  }
}
