/** The main tabs of the editor, as its address names them. */
export const MainTab = {
  DESIGN: 'Design',
  WORKFLOW: 'Workflow',
  BACKEND_WORKFLOWS: 'BackendWorkflows',
  DATA: 'Data',
  STYLES: 'Styles',
  PLUGINS: 'Plugins',
  SETTINGS: 'Settings',
  LOGS: 'Logs',
  TEMPLATE: 'Template',
} as const;
export type MainTab = (typeof MainTab)[keyof typeof MainTab];

export const getMainTab = (name: string): MainTab | undefined =>
  Object.values(MainTab).find((tab) => tab === name);
