import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { createInterface } from 'node:readline';

interface Mail {
  to: string;
  /** Headers and body, still encoded: see `decodeMail`. */
  content: string;
}

/**
 * Mock SMTP server: accepts one password and keeps received mails in `mails`. It refuses recipients at `unknownHost`. With
 * `isSilent`, it accepts connections but never responds.
 */
export async function aMailServer() {
  const mails: Mail[] = [];
  const sockets = new Set<Socket>();
  const mailServer = { mails, password: 'secret', unknownHost: 'nowhere.co', isSilent: false };
  const server = createServer(socket => {
    sockets.add(socket);
    if (!mailServer.isSilent) talk(socket, mailServer).catch(() => socket.destroy());
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const close = () => {
    for (const socket of sockets) socket.destroy();
    server.close();
  };
  return Object.assign(mailServer, { port, close });
}

async function talk(
  socket: Socket,
  { mails, password, unknownHost }: { mails: Mail[]; password: string; unknownHost: string },
) {
  const say = (line: string) => socket.write(`${line}\r\n`);
  let mail: Mail | undefined;
  let isContent = false;
  say('220 ready');
  for await (const line of createInterface(socket)) {
    if (isContent && line !== '.') {
      if (mail) mail.content += `${line}\n`;
    } else if (isContent && mail) {
      mails.push(mail);
      isContent = false;
      say('250 kept');
    } else if (line.startsWith('EHLO')) say('250 AUTH PLAIN');
    else if (line.startsWith('AUTH PLAIN')) {
      const [, , given] = Buffer.from(line.slice(11), 'base64').toString().split('\0');
      say(given === password ? '235 welcome' : '535 wrong password');
    } else if (line.startsWith('RCPT TO:') && line.includes(`@${unknownHost}`)) {
      say('550 unknown recipient');
    } else if (line.startsWith('RCPT TO:')) {
      mail = { to: line.slice(8), content: '' };
      say('250 fine');
    } else if (line === 'DATA') {
      isContent = true;
      say('354 go on');
    } else say('250 fine');
  }
}

/** Decodes the "quoted-printable" encoding of a mail. */
export const decodeMail = (content = '') =>
  content
    .replace(/=\n/g, '')
    .replace(/=([0-9A-F]{2})/g, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));
