import client_config from '@/client_config';
import { prepare } from '@/web/early';
import { database_cipher } from '../app/cipher.ts';

// Modules run as soon as they are loaded here, so this one comes before the runtime.
client_config.apps_domain = 'apps.localhost';
client_config.database_cipher = database_cipher;

prepare();
