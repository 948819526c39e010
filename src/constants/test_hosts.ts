import { build_config } from './build_config';

const containing = (host: string) => new RegExp(host.replaceAll('.', '\\.'));

/** Hosts of the test machines, which serve the platform's own app. */
export const MAIN_TEST_HOST = containing(`machines.${build_config.PROD_DOMAINS.main}`);
export const TEST_TEST_HOST = containing('machines.kestro-test.example');
