/** How a server evaluates a property; no client has one. */
export const serverside_eval_prop = undefined;
