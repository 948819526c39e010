import { UnexpectedError } from '@/u/shared/errors';
import type { PlanKind } from './plan_kind';

/** Asks for some fields of the things only. Planning turns it into a member of the search below. */
export const Columns: PlanKind = {
  get_ret_ktype: ({ type }) => type,
  fn() {
    throw new UnexpectedError('Columns cannot be executed');
  },
};
