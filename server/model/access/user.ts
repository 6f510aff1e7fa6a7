import { compare, hash } from 'bcrypt';
import { currentCaller, FairSemaphore, inNameOf } from '../../lib/fairSemaphore.ts';
import { deletedAt, keyCalled, sized, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany, manyToMany } from '../../lib/model/relations.ts';
import { Prepared } from '../../lib/model/types.ts';
import { BCRYPT, VALIDATION } from '../../utils/constants.ts';

/** Node.js has four threads for slow work. However many passwords there are, they leave one to the files. */
const hashing = new FairSemaphore(3, 300);

/** Does what tests one password. */
export const inHashingTurn = <Result>(test: () => Promise<Result>) =>
  hashing.run(test, Number.POSITIVE_INFINITY);

/** Whoever makes up accounts by the hundred does so under another name than those who sign in beside him. */
const hashPassword = (password: string) =>
  inNameOf(`new accounts of ${currentCaller()}`, () =>
    inHashingTurn(() => hash(password, BCRYPT.SALT_ROUNDS)),
  );

/** A person who signs in. */
export const User = defineModel('User', {
  table: 'users',
  key: 'user_id',
  columns: {
    username: sized(VALIDATION.USERNAME_MIN_LENGTH, VALIDATION.USERNAME_MAX_LENGTH).notEmpty(),
    /** Takes the plain password and keeps its hash. */
    password_hash: text(255).notEmpty().beforeSave(hashPassword).hidden(),
    email: text(VALIDATION.EMAIL_MAX_LENGTH).nullable().email(),
    full_name: sized(VALIDATION.FULL_NAME_MIN_LENGTH, VALIDATION.FULL_NAME_MAX_LENGTH).nullable(),
    company_id: keyCalled('Company ID').nullable().references('Company'),
    deleted_at: deletedAt(),
  },
  unique: [['company_id', 'username']],
  indexes: [['email'], ['company_id']],
  relations: {
    roles: manyToMany('Role', 'UserRole'),
    userRoles: hasMany('UserRole', 'user_id'),
    logs: hasMany('Log', 'user_id'),
    stockMovements: hasMany('StockMovement', 'created_by'),
    posSalesAsCashier: hasMany('PosSale', 'cashier_id'),
  },
});

/** Hashing takes a while: do it before a transaction opens and hand over the result as `password_hash`. */
export async function preparePassword(password: string): Promise<Prepared<string>> {
  return new Prepared(await hashPassword(password));
}

/** For `tryPassword`, which waits for the turn. */
export function verifyPassword(user: { password_hash: string }, password: string): Promise<boolean> {
  // Some programs write "$2y$" before the same hash.
  return compare(password, user.password_hash.replace(/^\$2y/, '$2b'));
}
