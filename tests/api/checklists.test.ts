/*
 * Takes checklist templates and filled-in checklists through their life over the API: creation,
 * search, change, refusal and deletion, with photos sent as multipart forms. Most tests share one
 * owner, who is created before them. Each uploaded photo has a random mark in its name, by which
 * the tests find their own files in the uploads directory and remove them after every test.
 * Refused submissions are judged by the reply and also by the files they leave behind.
 */
import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { getUploadsDir } from '../../server/utils/pathUtils.ts';
import { aColleague, anOwner, type Person } from '../support/server.ts';

const TEMPLATES = '/api/checklist-templates';
const SUBMISSIONS = '/api/checklist-submissions';

let owner: Person;
beforeAll(async () => {
  owner = await anOwner();
});

/** Unique part of the photo names, as other test files write to the same directory. */
const mark = crypto.randomUUID();
/**
 * Works because the server keeps the original name inside the stored one. The directory has to
 * exist, as reading a missing one throws.
 */
const photos = () => readdirSync(join(getUploadsDir(), 'checklists')).filter(name => name.includes(mark));
// Runs after failed tests too, so a photo left by one test cannot spoil the check for leftover
// photos in the next.
afterEach(() => {
  for (const name of photos()) rmSync(join(getUploadsDir(), 'checklists', name));
});

/**
 * The first field has no id and gets field_1 from its position, and its label comes back trimmed.
 * The second keeps its own id, to which the form member image_foto refers.
 */
const FIELDS = [
  { label: ' Piso limpio ', type: 'check', required: 'false' },
  { id: 'foto', label: 'Foto', type: 'image' },
];

/**
 * The default is evaluated at each call, when beforeAll has already set the owner.
 */
const aTemplate = async (person = owner) =>
  (await person.post(TEMPLATES, { title: 'Apertura', fields: FIELDS })).body.data;

/**
 * Members are text or files, so ids have to be turned into strings and answers into JSON before
 * they get here.
 */
function aForm(members: Record<string, string | File>) {
  const form = new FormData();
  for (const [name, value] of Object.entries(members)) form.append(name, value);
  return form;
}

/**
 * Name and type disagree on purpose: the stored file is expected to end in .png, so its extension
 * has to come from the type. The content is just zeros of the given size.
 */
const photo = (name = `${mark}.html`, type = 'image/png', size = 4) =>
  new File([new Uint8Array(size)], name, { type });

test('a template is made, found, changed and deleted', async () => {
  // A company of its own, because the lists below are counted exactly and the shared owner plays
  // the stranger.
  const boss = await anOwner();
  const made = await boss.post(TEMPLATES, { title: 'Apertura', description: '', fields: FIELDS });
  expect(made.status).toBe(201);
  const { checklist_template_id: id, ...template } = made.body.data;
  expect(template).toMatchObject({
    title: 'Apertura',
    description: null,
    status: 'draft',
    company: { company_id: boss.user.company_id },
    creator: { user_id: boss.user.user_id },
  });
  // What the server fills in for members that a field leaves out.
  const empty = { options: [], placeholder: null, helpText: null };
  expect(template.fields).toEqual([
    { id: 'field_1', label: 'Piso limpio', type: 'check', required: true, ...empty },
    { id: 'foto', label: 'Foto', type: 'image', required: false, ...empty },
  ]);

  // Only title and status are sent, and the fields have to stay as they were.
  const changed = await boss.put(`${TEMPLATES}/${id}`, { title: 'Cierre', status: 'archived' });
  expect(changed.body.data).toMatchObject({ title: 'Cierre', status: 'archived', fields: template.fields });
  // The search ignores case and finds "Cierre" by "cier". A limit and a page of 0 must still give
  // the row, not an empty list.
  const list = await boss.get(`${TEMPLATES}?search=cier&status=archived&limit=0&page=0`);
  expect(list.body.data).toHaveLength(1);
  // The only template is archived by now. An empty list still counts as one page, not as none.
  expect((await boss.get(`${TEMPLATES}?status=draft`)).body).toMatchObject({
    data: [],
    pagination: { currentPage: 1, totalPages: 1, totalItems: 0, itemsPerPage: 10, hasNextPage: false },
  });

  // A user of another company gets 404 for reading, changing and deleting alike, as if the
  // template did not exist.
  const stranger = [owner.get, owner.delete, (path: string) => owner.put(path, { title: 'x' })];
  for (const ask of stranger) {
    expect(await ask(`${TEMPLATES}/${id}`)).toMatchObject({
      status: 404,
      body: { message: 'Checklist template not found' },
    });
  }
  // Also shows that the stranger's request to delete has removed nothing.
  expect((await boss.delete(`${TEMPLATES}/${id}`)).status).toBe(200);
  expect((await boss.get(`${TEMPLATES}/${id}`)).status).toBe(404);
});

/**
 * A valid field, from which the cases below spoil one property at a time.
 */
const field = { label: 'Turno', type: 'radio', options: ['Día'] };
// The order of the checks shows in the messages. The first four forms have no title, yet the
// complaint is about the fields, and a field without a label is refused for that before its
// invalid type. Positions count from one, so the second field is "Field 2".
test.each([
  { form: {}, message: 'At least one checklist field is required' },
  { form: { fields: [field, { type: 'number' }] }, message: 'Field 2 must have a label' },
  { form: { fields: [{ ...field, type: 'number' }] }, message: 'Field Turno has an invalid type' },
  { form: { fields: [{ ...field, options: [' '] }] }, message: 'Field Turno requires at least one option' },
  { form: { fields: [field], title: ' ' }, message: expect.stringMatching(/^Validation failed/) },
  { form: { fields: [field], title: 'x'.repeat(181) }, message: expect.stringMatching(/^Validation failed/) },
  {
    form: { fields: [field], title: 'x', status: 'open' },
    message: expect.stringMatching(/^Validation failed/),
  },
])('the template $form is refused', async ({ form, message }) => {
  expect(await owner.post(TEMPLATES, form)).toMatchObject({ status: 400, body: { message } });
});

test('a submitted checklist keeps its answers and photos', async () => {
  const { checklist_template_id } = await aTemplate();
  // Somebody other than the owner, so that the later changes by the owner can show that the
  // respondent stays the same.
  const operator = await aColleague(owner, 'admin');
  // The part after image_ becomes the key of the answer. A photo whose member is just image_ has
  // no key and does not appear among the answers.
  const form = aForm({
    checklist_template_id: String(checklist_template_id),
    respondent_name: ' Ana ',
    answers: '{"field_1":true}',
    image_foto: photo(),
    image_: photo(),
  });
  const { status, body } = await operator.post(SUBMISSIONS, form);
  expect(status).toBe(201);
  const { checklist_submission_id: id, answers } = body.data;
  expect(body.data).toMatchObject({
    status: 'draft',
    submitted_at: null,
    respondent_name: 'Ana',
    respondent: { user_id: operator.user.user_id },
    template: { title: 'Apertura' },
  });
  expect(answers).toEqual({
    field_1: true,
    foto: expect.stringMatching(new RegExp(`^/uploads/checklists/checklist-${mark}-\\d+-\\d+\\.png$`)),
  });

  const path = `${SUBMISSIONS}/${id}`;
  // Handing in sets the time, but leaves the answers and the respondent alone.
  const handedIn = (await owner.put(path, { status: 'submitted' })).body.data;
  expect(handedIn).toMatchObject({ answers, respondent_user_id: operator.user.user_id });
  expect(handedIn.submitted_at).not.toBeNull();
  // A photo alone adds its answer to the stored ones. Going back to draft keeps the time at which
  // the checklist was first handed in.
  const added = (await owner.put(path, aForm({ image_otra: photo(), status: 'draft' }))).body.data;
  expect(added).toMatchObject({ status: 'draft', submitted_at: handedIn.submitted_at, answers });
  expect(Object.keys(added.answers)).toEqual(['field_1', 'foto', 'otra']);
  // Answers that are sent replace all the stored ones, so an empty record clears them.
  expect((await owner.put(path, { answers: {} })).body.data.answers).toEqual({});

  const list = await owner.get(`${SUBMISSIONS}?checklist_template_id=${checklist_template_id}&status=draft`);
  expect(list.body.data).toMatchObject([{ checklist_submission_id: id }]);
  expect((await (await anOwner()).get(path)).status).toBe(404);
  expect(await owner.delete(`${TEMPLATES}/${checklist_template_id}`)).toMatchObject({
    status: 409,
    body: { message: 'A checklist that somebody has filled in cannot be deleted' },
  });
});

/**
 * One photo more than the twenty that are allowed.
 */
const many = Object.fromEntries(Array.from({ length: 21 }, (_, index) => [`image_${index}`, photo()]));
// Where the fault is not in the files, a valid photo goes along, so the server may have stored it
// before it notices the fault and then has to remove it.
test.each<{ what: string; members: Record<string, string | File>; message: unknown }>([
  {
    what: 'a document',
    members: { image_a: photo(mark, 'application/pdf') },
    message: 'Invalid file type. Only image uploads are allowed.',
  },
  {
    what: 'a photo of 6 MB',
    members: { image_a: photo(mark, 'image/png', 6e6) },
    message: 'File too large. Maximum size is 5MB.',
  },
  { what: 'more than twenty photos', members: many, message: expect.stringMatching(/^Upload error: /) },
  {
    what: 'a status that does not exist',
    members: { status: 'done', image_a: photo() },
    message: expect.stringMatching(/^Validation failed/),
  },
  {
    what: 'answers that are no record',
    members: { answers: '[1', image_a: photo() },
    message: 'Checklist answers cannot be read',
  },
  {
    what: 'a template that does not exist',
    members: { checklist_template_id: '0', image_a: photo() },
    message: 'Checklist template not found',
  },
])('$what is refused and leaves no photo', async ({ members, message }) => {
  const { checklist_template_id } = await aTemplate();
  // The template is made inside the test, as the table of cases is built before beforeAll runs.
  // The members come last, so that a case can replace the id with 0.
  const form = aForm({ checklist_template_id: String(checklist_template_id), ...members });
  expect(await owner.post(SUBMISSIONS, form)).toMatchObject({ status: 400, body: { message } });
  // Read as soon as the reply is there, so the files have to be gone before the server answers.
  expect(photos()).toEqual([]);
});

test('a change to a status that does not exist is refused', async () => {
  const { checklist_template_id } = await aTemplate();
  const { body } = await owner.post(SUBMISSIONS, { checklist_template_id, answers: { a: 1 } });
  const paths = [
    `${TEMPLATES}/${checklist_template_id}`,
    `${SUBMISSIONS}/${body.data.checklist_submission_id}`,
  ];
  for (const path of paths) {
    expect((await owner.put(path, { status: 'done' })).status).toBe(400);
    // Both were created as drafts, and reading them again shows that the refused status was not
    // stored.
    expect((await owner.get(path)).body.data.status).toBe('draft');
  }
});

test('only users with the permission can see and create checklists', async () => {
  const cashier = await aColleague(owner, 'cashier');
  expect((await cashier.get(TEMPLATES)).status).toBe(403);
  // An empty body would be invalid as well, so 403 means that the permission is checked before the
  // content.
  expect((await cashier.post(SUBMISSIONS, {})).status).toBe(403);
});
