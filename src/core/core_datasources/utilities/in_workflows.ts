/** Where the editor offers the values of a running workflow: in workflows alone. */
export const IN_WORKFLOWS = {
  light_evaluation: false,
  allowed_when_restricted: false,
  allowed_on_element: false,
  allowed_on_client_wf: true,
  allowed_on_server_wf: true,
};
