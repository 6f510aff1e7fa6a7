import { readAll } from '../shell/records/lists.ts';
import type { User } from './records.ts';

/** Every user of the company. */
export const getUsers = async () => (await readAll<User>('/users', {})).data;
