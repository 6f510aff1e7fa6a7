/*
 * Provides a role check that accepts every call without reading its arguments.
 */
import type { RequestUser } from '../middleware/authenticate.ts';

export async function requireMayGiveRole(_user: RequestUser, _roleName: string): Promise<void> {}
