import { dropUniqueKey } from '../lib/schema/dropUniqueKey.ts';

/** Drops the unique keys of earlier versions that did not let two companies use the same name. */
export async function allowRepeatedNames(): Promise<void> {
  await dropUniqueKey('roles', 'name');
  await dropUniqueKey('users', 'username');
  await dropUniqueKey('products', 'sku');
}
