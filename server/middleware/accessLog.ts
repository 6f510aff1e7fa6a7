import type { RequestHandler } from 'express';
import { ipAddressOf } from '../utils/logger.ts';

/** Access log in the combined log format of web servers. */
export const accessLog: RequestHandler = (request, response, next) => {
  const address = ipAddressOf(request);
  const { method, originalUrl, httpVersion } = request;
  response.on('finish', () => {
    const line = [
      `${address} - - [${logTime()}]`,
      quoted(`${method} ${originalUrl} HTTP/${httpVersion}`),
      response.statusCode,
      response.get('Content-Length') ?? '-',
      quoted(request.get('Referrer')),
      quoted(request.get('User-Agent')),
    ];
    console.log(line.join(' '));
  });
  next();
};

function logTime() {
  const [, day, month, year, time] = new Date().toUTCString().split(' ');
  return `${day}/${month}/${year}:${time} +0000`;
}

/** Quotes and escapes client input, to prevent log injection. */
const quoted = (text = '-') => JSON.stringify(text);
