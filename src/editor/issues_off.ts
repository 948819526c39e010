import Lib from '@/lib';
import { no_issue_checker } from '@/shared/special_apps';

const answers = new Map([
  ['true', true],
  ['yes', true],
  ['false', false],
  ['no', false],
]);

/** Whether the editor's issue checker is off: by the page's address, else as the app has it. */
export function get_issues_off_status(): boolean {
  const lib = Lib();
  const asked = lib?.location?.get_query?.().issues_off ?? '';
  return answers.get(asked) ?? no_issue_checker(lib?.appname() ?? '');
}
