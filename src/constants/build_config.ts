/** The values of this build. Read them through `client_config`. */
export const build_config = {
  env: 'prod',
};
