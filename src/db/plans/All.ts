import { UnexpectedError } from '@/u/shared/errors';
import type { PlanKind } from './plan_kind';

/** Every thing of a type. Planning puts a search of the server in its place. */
export const All: PlanKind = {
  get_ret_ktype: ({ type }) => type,
  fn() {
    throw new UnexpectedError('All cannot be executed');
  },
};
