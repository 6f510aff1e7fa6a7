import { dropUniqueKey } from '../lib/schema/dropUniqueKey.ts';

/** Lets companies use the same names. Earlier versions had them unique on the whole server. */
export async function allowRepeatedNames(): Promise<void> {
  await dropUniqueKey('roles', 'name');
  await dropUniqueKey('users', 'username');
  await dropUniqueKey('products', 'sku');
}
