import { compare, hash } from 'bcrypt';
import { currentCaller, FairSemaphore, runAsCaller } from '../../lib/fairSemaphore.ts';
import { boundedText, deletedAt, labeledKey, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany, manyToMany } from '../../lib/model/relations.ts';
import { PreparedValue } from '../../lib/model/types.ts';
import { BCRYPT, VALIDATION } from '../../utils/constants.ts';

/**
 * Limits password hashing to three of the four threads that Node.js has for blocking work. The fourth stays free for
 * file access.
 */
const hashingSemaphore = new FairSemaphore(3, 300);

/** Runs a password hash or check in a slot of the hashing semaphore. */
export const withHashingSlot = <Result>(test: () => Promise<Result>) =>
  hashingSemaphore.run(test, Number.POSITIVE_INFINITY);

/**
 * Hashes the passwords of new accounts as a caller of their own in the semaphore, so that creating hundreds of accounts
 * does not delay sign-ins of the same caller.
 */
const hashPassword = (password: string) =>
  runAsCaller(`new accounts of ${currentCaller()}`, () =>
    withHashingSlot(() => hash(password, BCRYPT.SALT_ROUNDS)),
  );

/** A person who can sign in. */
export const User = defineModel('User', {
  table: 'users',
  key: 'user_id',
  columns: {
    username: boundedText(VALIDATION.USERNAME_MIN_LENGTH, VALIDATION.USERNAME_MAX_LENGTH).notEmpty(),
    /** Accepts the plain password and stores its hash. */
    password_hash: text(255).notEmpty().beforeSave(hashPassword).hidden(),
    email: text(VALIDATION.EMAIL_MAX_LENGTH).nullable().email(),
    full_name: boundedText(VALIDATION.FULL_NAME_MIN_LENGTH, VALIDATION.FULL_NAME_MAX_LENGTH).nullable(),
    company_id: labeledKey('Company ID').nullable().references('Company'),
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

/** Hashes a password before a transaction opens, because hashing is slow. Store the result as `password_hash`. */
export async function preparePassword(password: string): Promise<PreparedValue<string>> {
  return new PreparedValue(await hashPassword(password));
}

/** Checks a password. Call it within `tryPassword`, which limits the attempts and waits for a hashing slot. */
export function verifyPassword(user: { password_hash: string }, password: string): Promise<boolean> {
  // Some programs write the prefix "$2y$" for the same hash format.
  return compare(password, user.password_hash.replace(/^\$2y/, '$2b'));
}
