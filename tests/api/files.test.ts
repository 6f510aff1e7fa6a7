import fs, { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { Writable } from 'node:stream';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { getUploadsDir } from '../../server/utils/pathUtils.ts';
import { aColleague, anOwner, type Person, send } from '../support/server.ts';

let owner: Person;
beforeAll(async () => {
  owner = await anOwner();
});

/** Unique part of the image names, as other test files write to the same directory. */
const mark = crypto.randomUUID();
const storedImages = () => readdirSync(getUploadsDir()).filter(name => name.includes(mark));
afterEach(() => {
  for (const name of storedImages()) rmSync(join(getUploadsDir(), name));
});

function image(name: string, { type = 'image/png', size = 4 } = {}) {
  return new File([new Uint8Array(size)], name, { type });
}

function form(entries: [string, string | File][]) {
  const data = new FormData();
  for (const [name, value] of entries) data.append(name, value);
  return data;
}

const upload = async (name: string, person = owner) =>
  (await person.post('/api/files', form([['logo', image(name)]]))).body.data;

test.each([
  { sent: `Menú del día ${mark}.PNG`, type: 'image/png', start: `Menú del día ${mark}`, end: 'png' },
  { sent: `photos/${mark}.html`, type: 'image/svg+xml', start: mark, end: 'svg' },
  { sent: `.${mark}`, type: 'image/jpeg', start: `.${mark}`, end: 'jpg' },
  { sent: `${mark} #1? 50%.gif`, type: 'image/gif', start: `${mark} _1_ 50_`, end: 'gif' },
  {
    sent: `${mark} ${'ñ'.repeat(120)}.webp`,
    type: 'image/webp',
    start: `${mark} ${'ñ'.repeat(81)}`,
    end: 'webp',
  },
])('$sent is stored under a name that tells what it is', async ({ sent, type, start, end }) => {
  const { status, body } = await owner.post('/api/files', form([['logo', image(sent, { type })]]));
  expect(status).toBe(201);
  const { file_url, alt_text, full_url, fileInfo, uploader } = body.data;
  expect(file_url.replace(/-\d{13}-\d{1,10}\./, '.')).toBe(`${start}.${end}`);
  expect(alt_text).toBe(sent.split('/').at(-1));
  expect(fileInfo).toEqual({ originalname: alt_text, filename: file_url, size: 4, mimetype: type });
  expect(uploader.username).toBe(owner.user.username);

  const shown = await fetch(full_url);
  expect(shown.headers.get('content-type')).toContain(type);
  expect(await shown.bytes()).toHaveLength(4);
});

const LARGEST = 5 * 1024 * 1024;

test('an image of exactly 5 MB is accepted', async () => {
  const largest = image(`${mark}.png`, { size: LARGEST });
  const { status, body } = await owner.post(
    '/api/files',
    form([
      ['alt_text', 'Company Logo'],
      ['logo', largest],
    ]),
  );
  expect(status).toBe(201);
  expect(body.data.alt_text).toBe('Company Logo');
});

test('an upload to a full disk answers 507', async () => {
  const full = Object.assign(new Error('no space left on device'), { code: 'ENOSPC', syscall: 'write' });
  const disk = new Writable({ write: (_part, _encoding, done) => done(full) });
  vi.spyOn(fs, 'createWriteStream').mockReturnValueOnce(disk as fs.WriteStream);
  const { status, body } = await owner.post('/api/files', form([['logo', image(`${mark}.png`)]]));
  expect([status, body.message]).toEqual([507, 'The disk of the server is full']);
});

const logo = image(`${mark}.png`);
test.each<{ what: string; entries: [string, string | File][]; message: string }>([
  {
    what: 'an image over 5 MB',
    entries: [['logo', image(`${mark}.png`, { size: LARGEST + 1 })]],
    message: 'File too large. Maximum size is 5MB.',
  },
  {
    what: 'a document',
    entries: [['logo', image(`${mark}.png`, { type: 'application/pdf' })]],
    message: 'Invalid file type. Only JPG, PNG, GIF, WEBP, and SVG images are allowed.',
  },
  {
    what: 'a second image',
    entries: [
      ['logo', logo],
      ['logo', logo],
    ],
    message: 'Upload error: Unexpected file field',
  },
  {
    what: 'an image in another field',
    entries: [['image', logo]],
    message: 'Upload error: Unexpected file field',
  },
  {
    what: 'a form without an image',
    entries: [['alt_text', 'Logo']],
    message: 'No file uploaded. Please select an image file.',
  },
  {
    what: 'a form of two hundred texts',
    entries: Array.from({ length: 200 }, (_, number) => [`alt_text${number}`, '']),
    message: 'Upload error: Too many fields',
  },
  {
    what: 'a name that stands for a list without end',
    entries: [
      ['a[4294967294]', 'x'],
      ['a[x]', 'y'],
    ],
    message: 'Upload error: Field name array index too large',
  },
  {
    what: 'a text of more than 64 kB',
    entries: [
      ['logo', logo],
      ['alt_text', 'x'.repeat(65_536)],
    ],
    message: 'Upload error: Field value too long',
  },
  {
    what: 'a description of 256 characters',
    entries: [
      ['logo', logo],
      ['alt_text', 'x'.repeat(256)],
    ],
    message: 'Validation failed: Alt text must be 255 characters or less',
  },
])('$what is refused and leaves no file', async ({ entries, message }) => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const { status, body } = await owner.post('/api/files', form(entries));
  expect({ status, body }).toEqual({ status: 400, body: { success: false, message } });
  expect(storedImages()).toEqual([]);
});

test('a file is found by its whole name, and only in its company', async () => {
  const stranger = await anOwner();
  const { file_url, full_url } = await upload(`${mark}.png`);
  const path = `/api/files/${file_url}`;
  expect((await owner.get(path)).body.data).toMatchObject({ file_url, full_url });

  for (const [person, name] of [
    [stranger, file_url],
    [owner, mark],
    [owner, '%25'],
    [owner, `..%2Fuploads%2F${file_url}`],
  ]) {
    const replies = [await person.get(`/api/files/${name}`), await person.delete(`/api/files/${name}`)];
    for (const { status, body } of replies) {
      expect({ status, message: body.message }).toEqual({ status: 404, message: 'File not found' });
    }
  }
  expect(storedImages()).toEqual([file_url]);
});

test('a deleted file is gone from the disk and from the records', async () => {
  const { file_url } = await upload(`${mark}.png`);
  expect((await owner.delete(`/api/files/${file_url}`)).status).toBe(200);
  expect(storedImages()).toEqual([]);
  expect((await owner.get(`/api/files/${file_url}`)).status).toBe(404);
});

test('an image is kept when its deletion arrives after the client has given it up', async () => {
  const { file_url } = await upload(`${mark}.png`);
  await owner.post('/api/pos-cash/sent-sales/late');
  expect((await owner.delete(`/api/files/${file_url}`, { request_id: 'late' })).status).toBe(409);
  expect(storedImages()).toEqual([file_url]);
});

test('a record whose image is already gone can be deleted', async () => {
  const { file_url } = await upload(`${mark}.png`);
  rmSync(join(getUploadsDir(), file_url));
  expect((await owner.delete(`/api/files/${file_url}`)).status).toBe(200);
});

test('replacing a logo deletes the old file, unless a company still shows it', async () => {
  const company = `/api/companies/${owner.user.company_id}`;
  const [first, second] = [await upload(`first ${mark}.png`), await upload(`second ${mark}.png`)];
  await owner.put(company, { logo_url: `/uploads/${first.file_url}` });
  await owner.put(company, { phone: '300', logo_url: `/uploads/${first.file_url}` });
  expect(storedImages()).toHaveLength(2);
  await owner.put(company, { logo_url: `/uploads/${second.file_url}` });
  expect(storedImages()).toEqual([second.file_url]);

  // A company cannot delete a file of another company by using its path as a logo.
  const stranger = await anOwner();
  const strange = `/api/companies/${stranger.user.company_id}`;
  await stranger.put(strange, { logo_url: `/uploads/${second.file_url}` });
  await stranger.put(strange, { logo_url: '' });
  expect(storedImages()).toEqual([second.file_url]);
  await owner.put(company, { logo_url: '' });
  expect(storedImages()).toEqual([]);
});

test('the activity log tells who uploaded, saw and deleted a file', async () => {
  const shop = await anOwner();
  const { id, file_url, fileInfo } = await upload(`${mark}.png`, shop);
  await shop.get(`/api/files/${file_url}`);
  await shop.delete(`/api/files/${file_url}`);
  const { body } = await shop.get('/api/activities?entity_type=file');
  expect(body.data).toMatchObject([
    { action: 'delete', entity_id: id, user_id: shop.user.user_id },
    { action: 'view', entity_id: id },
    { action: 'create', entity_id: id, description: JSON.stringify(fileInfo) },
  ]);
});

test('only signed-in users with the permission can upload images', async () => {
  const cashier = await aColleague(owner, 'cashier');
  const body = form([['logo', logo]]);
  expect((await send('POST', '/api/files', { body })).status).toBe(401);
  expect((await cashier.post('/api/files', body)).status).toBe(403);
  expect(storedImages()).toEqual([]);
});
