import { kestro_null } from '@/lang/ktype_ids';
import { get } from '@/lang/ktypes';
import type { KtypeObject } from '@/lang/types';

/** The type of an empty value. */
export const kestro_null_type = (): KtypeObject => get(kestro_null);
