import * as older from './dependency_legacy';
import * as newer from './dependency_new';
import { enable_new_autorun } from './enable_new_autorun';

export type * from './dependency_new';

/** For web pages: the members of the core that the page runs on. */
export const { Dependency, DependencyClass, register_dependency, unlinkSub, updateSources } =
  enable_new_autorun ? newer : (older as unknown as typeof newer);
