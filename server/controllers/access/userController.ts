/*
 * Answers the requests that list, read, create, change and delete the users of one company. Each
 * entry pairs the texts for a failure with work that takes the company from the request, calls the
 * user service and returns the message and data to send. Reading one user and every change are
 * also recorded with ActivityTrack, after the service has returned, so a call that throws leaves
 * no record. Creating has two steps: prepareUser comes first, and its result is handed to the step
 * that stores the user.
 */
import { inspect } from 'node:util';
import type { Request } from 'express';
import {
  createUser,
  deleteUser,
  getUser,
  listUsers,
  prepareUser,
  type UserForm,
  updateUser,
} from '../../services/access/userService.ts';
import { ActivityTrack } from '../../services/activityService.ts';
import { readKey } from '../../utils/input.ts';
import { failureTexts, handler, preparedHandler, requireCompany } from '../handler.ts';

/**
 * An id from the URL is never passed on alone: the services get it together with the company found
 * here.
 */
const getCurrentCompanyId = (request: Request) =>
  requireCompany(request, 'Company context is required to manage users');

/** The form fields that may appear in logs: all but the password. */
const loggedFields = ({ username, email, full_name, role, location_id }: UserForm) => ({
  username,
  email,
  full_name,
  role,
  location_id: readKey(location_id) ?? null,
});

/** Formats a record for one line of the log; `inspect` shortens long texts. */
const singleLine = (record: object) => inspect(record, { breakLength: Number.POSITIVE_INFINITY });

/**
 * The result of listUsers is spread after the message, so its keys stand beside the message and
 * not under data.
 */
export const UserController = {
  getUsers: handler(failureTexts('get users', 'retrieving users'), async request => ({
    message: 'Users retrieved successfully',
    ...(await listUsers(getCurrentCompanyId(request), request.query)),
  })),

  getUserById: handler(failureTexts('get user by ID', 'retrieving user'), async request => {
    const user = await getUser(getCurrentCompanyId(request), request.params.id);
    await ActivityTrack.viewed('user', user.user_id, { userId: request.user.user_id });
    return { message: 'User retrieved successfully', data: user };
  }),

  createUser: preparedHandler(
    failureTexts('create user', 'creating user'),
    request => {
      // Logged before prepareUser runs, so that refused forms show up too.
      console.log('Create user request:', singleLine(loggedFields(request.body)));
      // What this resolves to arrives as account in the next step.
      return prepareUser(getCurrentCompanyId(request), request.body);
    },
    async (request, account) => {
      const { body, user: creator } = request;
      const user = await createUser(getCurrentCompanyId(request), account, body, creator);
      const details = { userId: creator.user_id, description: loggedFields(body) };
      await ActivityTrack.created('user', user.user_id, details);
      return { status: 201, message: 'User created successfully', data: user };
    },
  ),

  updateUser: handler(failureTexts('update user', 'updating user'), async request => {
    const companyId = getCurrentCompanyId(request);
    const { params, body, user: editor } = request;
    // The id comes from the URL, and loggedFields returns no id that could replace it.
    console.log('Update user request:', singleLine({ id: params.id, ...loggedFields(body) }));
    const user = await updateUser(companyId, params.id, body, editor);
    const details = { userId: editor.user_id, description: loggedFields(body) };
    await ActivityTrack.updated('user', user.user_id, details);
    return { message: 'User updated successfully', data: user };
  }),

  deleteUser: handler(failureTexts('delete user', 'deleting user'), async request => {
    const companyId = getCurrentCompanyId(request);
    const { params, user: editor } = request;
    // The request carries only an id, so the name and email for the activity come from the deleted
    // user that the service returns.
    const { user_id, username, email } = await deleteUser(companyId, params.id, editor);
    const details = { userId: editor.user_id, description: { username, email } };
    await ActivityTrack.deleted('user', user_id, details);
    return { message: 'User deleted successfully' };
  }),
};
