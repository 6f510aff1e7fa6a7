/*
 * Checks the activity log: how entries are written, by the service or as a side effect of
 * requests, and what the activity endpoints return. Two people of one company are shared by the
 * tests, and so is their log, which is why a test filters by a type or action of its own or
 * creates a new company when the complete list matters. The last test builds a small server of its
 * own, to run the middleware on entries that cannot be stored.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import express, { type RequestHandler } from 'express';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import * as english from '../../client/shell/texts/en/serverWords.ts';
import * as spanish from '../../client/shell/texts/es/serverWords.ts';
import { activityMiddleware } from '../../server/middleware/activityMiddleware.ts';
import { User } from '../../server/model/access/user.ts';
import { ActivityTrack, writeLog } from '../../server/services/activityService.ts';
import { aColleague, anOwner, type Person } from '../support/server.ts';

let owner: Person;
let colleague: Person;

beforeAll(async () => {
  owner = await anOwner();
  colleague = await aColleague(owner, 'manager');
});

// Restores console.error, which the last test silences, even if that test fails halfway.
afterEach(() => vi.restoreAllMocks());

test('the owner sees what was done in the shop, the newest first and page by page', async () => {
  // Ids 1 to 12 follow the order of writing. Newest first with five per page, page 1 holds 12 to 8
  // and page 2 holds 7 to 3; 12 / 5 rounds up to three pages.
  for (let id = 1; id <= 12; id += 1) {
    await writeLog({ userId: colleague.user.user_id, action: 'update', entityType: 'page', entityId: id });
  }
  const { body } = await owner.get('/api/activities?entity_type=page&page=2&limit=5');

  expect(body.data.map((row: { entity_id: number }) => row.entity_id)).toEqual([7, 6, 5, 4, 3]);
  expect(body.pagination).toEqual({ total: 12, page: 2, limit: 5, totalPages: 3 });
  const { user_id, username, email, full_name } = colleague.user;
  // An exact comparison: the person in an entry has these four fields and nothing more from the
  // user record.
  expect(body.data[0].user).toEqual({ user_id, username, email, full_name });
});

test('the list can be narrowed to a kind of activity, a person or a word', async () => {
  const by = (person: Person, description: string) => ({ userId: person.user.user_id, description });
  await ActivityTrack.created('supplier', 1, by(owner, 'Con anís'));
  await ActivityTrack.deleted('supplier', 2, by(owner, 'Sin nada'));
  await ActivityTrack.viewed('supplier', 3, by(colleague, 'Con limón'));
  const found = async (query: string) => {
    const { body } = await owner.get(`/api/activities?entity_type=supplier&${query}`);
    return body.data.map((row: { entity_id: number }) => row.entity_id);
  };

  expect(await found('action=delete')).toEqual([2]);
  // Stored actions are in lower case and this filter compares exactly, so the capitals find
  // nothing.
  expect(await found('action=DELETE')).toEqual([]);
  expect(await found(`user_id=${colleague.user.user_id}`)).toEqual([3]);
  // The search ignores case and looks into the description, where 'Con' begins two of the three
  // texts.
  expect(await found('search=con')).toEqual([3, 1]);
  // Empty parameters count as no filter, so a client may send its form with blank fields.
  expect(await found('search=_&action=&user_id=')).toEqual([3, 2, 1]);
  // The client sends the action codes whose translations ("CREAR", "ELIMINAR") match the search.
  expect(await found('search=rea&codes=create,delete')).toEqual([2, 1]);
  // The name of the person who acted is searched too, although it is not part of the description.
  expect(await found(`search=${colleague.user.full_name}`)).toEqual([3]);
});

test('an activity stores its details as compact JSON, and its action and type in lower case', async () => {
  // The action and type lose their spaces and capitals, and the id becomes a number. In the
  // description the undefined field disappears while null stays, as JSON.stringify does it.
  const row = await writeLog({
    userId: owner.user.user_id,
    action: ' Create ',
    entityType: ' Product ',
    entityId: '12',
    description: { name: 'Café', sku: undefined, price: null },
  });
  const { body } = await owner.get(`/api/activities/${row.log_id}`);
  expect(body.data).toMatchObject({
    action: 'create',
    entity_type: 'product',
    entity_id: 12,
    description: '{"name":"Café","price":null}',
  });
});

test('users cannot see the activities of another company', async () => {
  const { log_id } = await writeLog({ userId: owner.user.user_id, action: 'view', entityType: 'secret' });
  const stranger = await anOwner();

  expect((await stranger.get('/api/activities?entity_type=secret')).body.data).toEqual([]);
  // An entry of another company is answered like one that does not exist.
  expect((await stranger.get(`/api/activities/${log_id}`)).status).toBe(404);
  // The lists of filter values must respect the company as well, or they would reveal what others
  // do.
  expect((await stranger.get('/api/activities/filters/entity-types')).body.data).not.toContain('secret');
  expect((await owner.get('/api/activities/filters/entity-types')).body.data).toContain('secret');
});

test('the filters offer each value once, in order', async () => {
  // The new company has an empty log, so the exact list can be compared: 'view' was written twice
  // and first, but appears once and after 'create'.
  const shop = await anOwner();
  for (const action of ['view', 'create', 'view']) await writeLog({ userId: shop.user.user_id, action });
  expect((await shop.get('/api/activities/filters/actions')).body.data).toEqual(['create', 'view']);
});

test('every logged action and type has a name in both languages', async () => {
  const shop = await anOwner();
  const { company_id, user_id } = shop.user;
  // The entries come from real requests here, so the codes are those the server actually writes.
  const reports = ['critical-stock-levels', 'stock-summary', 'zero-quantity-alerts', 'selling-report'];
  const figures = ['admin/stats', 'recent-activities', 'category-distribution', 'supplier-contribution'];
  for (const report of reports) await shop.get(`/api/reports/${report}?company_id=${company_id}`);
  for (const figure of figures) await shop.get(`/api/dashboard/${figure}`);
  // Creating, renaming and deleting one category yields the three actions that reading does not.
  const { body } = await shop.post('/api/categories', { name: 'Granos' });
  await shop.put(`/api/categories/${body.data.category_id}`, { name: 'Aseo' });
  await shop.delete(`/api/categories/${body.data.category_id}`);
  await shop.get(`/api/users/${user_id}`);

  const types: string[] = (await shop.get('/api/activities/filters/entity-types')).body.data;
  const actions: string[] = (await shop.get('/api/activities/filters/actions')).body.data;
  // Guards the check below: if some requests stopped logging, the list of codes would shrink and
  // the comparison with the translations would pass for lack of codes. A newly logged type in
  // these requests changes the 10.
  expect([types.length, actions]).toEqual([10, ['create', 'delete', 'update', 'view']]);
  for (const { serverWords } of [english, spanish]) {
    // Collects the codes without a translation, so a failure names them.
    expect([...types, ...actions].filter(code => !(code in serverWords))).toEqual([]);
  }
});

test('activities stay in the log when their user was deleted', async () => {
  const leaver = await aColleague(owner, 'cashier');
  const { log_id } = await writeLog({ userId: leaver.user.user_id, action: 'view' });
  // Deletes the row through the model. The entry must still be found, with null in place of the
  // person, so a reader of the log has to expect that.
  await User.destroy({ user_id: leaver.user.user_id });
  expect((await owner.get(`/api/activities/${log_id}`)).body.data.user).toBeNull();
});

// The last id begins with a digit: read leniently it would become 1 and might show an existing
// entry, so the whole text has to be a number.
test.each(['filters', '1000000', '1abc'])('an activity called %s is not found', async id => {
  const { status, body } = await owner.get(`/api/activities/${id}`);
  expect({ status, message: body.message }).toEqual({ status: 404, message: 'Activity not found' });
});

// Three entries that must not be stored: a type of 51 characters, an id that is not a number, and
// an id of 0.
test.each([
  { entityType: 'x'.repeat(51), id: '1' },
  { entityType: 'product', id: 'one' },
  { entityType: 'product', id: '0' },
])('a request succeeds even if its activity cannot be stored', async ({ entityType, id }) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Stands in for the real sign-in by putting the user on the request, where the handlers after it
  // can find it.
  const signIn: RequestHandler = (request, _response, next) => {
    request.user = owner.user;
    next();
  };
  // The cast lets an action through that the types do not allow; its unusual name makes the entry
  // easy to look for at the end.
  const step = activityMiddleware({ action: 'refused', entityType } as never);
  const shop = express().get('/:id', signIn, step, (_request, response) => response.send('Answered'));
  // Port 0 lets the system choose a free port, and 'await using' closes the server when the test
  // ends, also after a failure.
  await using server = createServer(shop).listen(0);
  const { port } = server.address() as AddressInfo;
  const answer = await fetch(`http://127.0.0.1:${port}/${id}`);

  // The visitor gets the normal answer. The failure appears in the console alone, and the log
  // contains no partial entry.
  expect(await answer.text()).toBe('Answered');
  expect(log).toHaveBeenCalledWith('Activity middleware error:', expect.any(Error));
  expect((await owner.get('/api/activities?action=refused')).body.data).toEqual([]);
});
