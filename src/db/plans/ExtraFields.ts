import { UnexpectedError } from '@/u/shared/errors';
import { type PlanKind, ret_ktype_of_prev } from './plan_kind';

/** Asks for the things in some fields as well. Planning turns it into a member of the search below. */
export const ExtraFields: PlanKind = {
  get_ret_ktype: ret_ktype_of_prev,
  fn() {
    throw new UnexpectedError('ExtraFields cannot be executed');
  },
};
