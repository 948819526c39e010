import { TABLE_ELEMENT_GA } from '@/constants/feature_flags';

/** What actions need to know of elements and files. Plugins reach the whole record. */
const core_actions_consts = {
  csv_separators: { comma: ',', semicolon: ';', tab: 'tab', pipe: '|' },
  /** The element types that an action is for. Without an entry it is for any. */
  action_element_mapping: {
    ListShowPrevious: ['RepeatingGroup'],
    ListShowNext: ['RepeatingGroup'],
    ListGoToPage: ['RepeatingGroup'],
  } as Record<string, string[]>,
};
export default core_actions_consts;

/** Pages through tables too, where they are released. */
export function updateActionElementMapping(): void {
  const flags = globalThis as { [TABLE_ELEMENT_GA]?: boolean };
  const has_tables = !!flags[TABLE_ELEMENT_GA];
  const types = has_tables ? ['RepeatingGroup', 'Table'] : ['RepeatingGroup'];
  for (const action of ['ListShowPrevious', 'ListShowNext', 'ListGoToPage']) {
    core_actions_consts.action_element_mapping[action] = types;
  }
}
