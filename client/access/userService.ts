import { readAll } from '../shell/records/lists.ts';

/** A colleague, as the lists of other things show one. */
export interface User {
  user_id: number;
  username: string;
  full_name: string | null;
  email: string | null;
}

/** Every user of the company. */
export const getUsers = async () => (await readAll<User>('/users', {})).data;
