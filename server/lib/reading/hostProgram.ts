import type { ChildProcess } from 'node:child_process';
import { batchMessages } from './batchMessages.ts';
import type { ReadRequest, ReadResponse } from './readerProgram.ts';
import { spawnProgram } from './spawnProgram.ts';

/** Message to a reading process. The first one with an id starts the process, with a priority. */
export type HostRequest = { id: number } & ({ priority: number } | { request: ReadRequest });

/** Message from a reading process: its `pid` once it runs, a response, or the reason why it has ended. */
export type HostMessage = { id: number } & (
  | { pid: number | undefined }
  | { response: ReadResponse }
  | { end: string }
);

/** Longer responses are sent one by one: receiving several together would block the event loop of the server. */
const MAX_BATCHED_BYTES = 20_000;

// Child process that starts the reading processes and forwards their messages. It ignores signals and ends after the
// server.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {});
const [, , filename = ''] = process.argv;
const readers = new Map<number, ChildProcess>();
const send = (messages: HostMessage[]) => process.send?.(messages);
const sendSoon = batchMessages(send);

process.on('message', (requests: HostRequest[]) => {
  for (const message of requests) {
    if ('priority' in message) start(message.id, message.priority);
    // Without the callback, a process that has just ended would raise an error.
    else readers.get(message.id)?.send(message.request, () => {});
  }
});
// A message to a server that has crashed fails with this event, and `disconnect` follows.
process.on('error', () => {});
// This process ends after the last reader: one that still has the file open would keep the server from removing the
// write-ahead log.
process.on('disconnect', () => {
  for (const reader of readers.values()) reader.kill('SIGKILL');
});

function start(id: number, priority: number) {
  const reader = spawnProgram('./readerProgram.ts', filename, String(priority));
  readers.set(id, reader);
  sendSoon({ id, pid: reader.pid });
  reader.on('message', (response: ReadResponse) => {
    if (response.bytes > MAX_BATCHED_BYTES) send([{ id, response }]);
    else sendSoon({ id, response });
  });
  const reportEnd = (end: string) => {
    readers.delete(id);
    sendSoon({ id, end });
  };
  reader.on('error', ({ message }) => reportEnd(message));
  reader.on('exit', () => reportEnd('The process that reads the database has ended'));
}
