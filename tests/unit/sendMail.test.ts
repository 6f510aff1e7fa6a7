import { BlockList } from 'node:net';
import { afterAll, expect, test } from 'vitest';
import { privateNetworks } from '../../server/lib/privateNetworks.ts';
import { sendMail } from '../../server/lib/sendMail.ts';
import { aMailServer } from '../support/mailServer.ts';

const mailServer = await aMailServer();
afterAll(mailServer.close);

const MESSAGE = { from: 'caja@pan.co', to: 'ana@shop.co', text: 'Hola' };
const mailTo = (host: string, barred: BlockList) =>
  sendMail({ host, port: mailServer.port, secure: false, barred }, MESSAGE);

test.each([
  'localhost',
  '127.8.0.1',
  '::1',
  '::ffff:127.0.0.1',
  '0.0.0.0',
  '::',
  '10.1.2.3',
  '172.31.255.1',
  '192.168.1.20',
  '::ffff:192.168.1.20',
  '100.64.0.1',
  '169.254.169.254',
  'fd12::1',
  'fe80::1',
])('no mail is sent to %s, which is in the network of the server', async host => {
  await expect(mailTo(host, privateNetworks)).rejects.toMatchObject({ trouble: 'ERR_IP_BLOCKED' });
});

test('a mail server outside that network is connected by its name', async () => {
  const elsewhere = new BlockList();
  elsewhere.addAddress('192.0.2.1');
  await mailTo('localhost', elsewhere);
  expect(mailServer.mails).toMatchObject([{ to: '<ana@shop.co>' }]);
  expect(['172.32.0.1', '100.128.0.1', '8.8.8.8'].some(address => privateNetworks.check(address))).toBe(
    false,
  );
});
