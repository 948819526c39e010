import { build_config } from './constants/build_config';

const client_config = build_config;
export default client_config;
