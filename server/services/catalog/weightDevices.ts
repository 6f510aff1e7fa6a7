/*
 * Normalizes the settings of a scale and fetches one raw text from it, which `extractNumber` later
 * turns into a weight. The functions in `deviceSettings` run when a form is saved, and the socket
 * and mock readers apply them again to the stored configuration. An empty or partly filled
 * configuration therefore still gives a usable host, port or timeout at reading time.
 */
import { connect } from 'node:net';
import { roundQuantity } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import { readDecimalComma } from './weightParser.ts';

/** Connection settings of a scale, unchecked. */
export type DeviceConfig = Record<string, unknown>;

/** Reads the settings for each type of scale. Missing or invalid values get defaults. */
export const deviceSettings = {
  socket: (config: DeviceConfig) => ({
    host: readTrimmedText(config.host, '127.0.0.1'),
    port: readWhole(config.port, 4567, 1, 65_535),
    timeout_ms: readTimeout(config),
  }),

  serial: (config: DeviceConfig) => ({
    port_path: readTrimmedText(config.port_path, ''),
    baud_rate: readWhole(config.baud_rate, 9600, 300),
    data_bits: readWhole(config.data_bits, 8),
    parity: readTrimmedText(config.parity, 'none').toLowerCase(),
    stop_bits: readWhole(config.stop_bits, 1),
    delimiter: readTrimmedText(config.delimiter, '\\n'),
    timeout_ms: readTimeout(config),
  }),

  /** Simulated scale for testing. */
  mock: (config: DeviceConfig) => ({
    value: readDecimalComma(config.value) ?? 1,
    drift: Math.max(readDecimalComma(config.drift) ?? 0, 0),
    timeout_ms: readTimeout(config),
  }),
};

type DeviceType = keyof typeof deviceSettings;

const readTrimmedText = (value: unknown, fallback: string) => String(value ?? '').trim() || fallback;

const readTimeout = (config: DeviceConfig) => readWhole(config.timeout_ms, 2500, 500, 15_000);

/**
 * Out-of-range numbers are moved to the nearest limit instead of being refused: port 70000 becomes
 * 65535 and a timeout of 100 becomes 500. Fractions are cut off first, so "80,9" gives 80.
 */
function readWhole(value: unknown, fallback: number, least = -Infinity, most = Infinity): number {
  const number = Math.trunc(readDecimalComma(value) ?? fallback);
  return Math.min(Math.max(number, least), most);
}

/** Reads one raw response from the scale. */
export function readDevice(type: DeviceType, config: DeviceConfig): Promise<string> {
  return readers[type](config);
}

/**
 * The record type demands a reader for each key of `deviceSettings`, so a new type of scale does
 * not compile until both have an entry.
 */
const readers: Record<DeviceType, (config: DeviceConfig) => Promise<string>> = {
  async socket(config) {
    const { host, port, timeout_ms } = deviceSettings.socket(config);
    const socket = connect({ host, port, timeout: timeout_ms });
    // Node only emits this event after a period without activity and leaves the socket open.
    // Destroying it with an error ends the loop below, which would otherwise keep waiting for a
    // silent scale.
    socket.once('timeout', () => socket.destroy(new Error(`Socket timed out after ${timeout_ms}ms`)));
    let message = '';
    try {
      // Only the first block is used, and leaving the loop destroys the socket, so no connection
      // stays open after a reading. If the scale closes without sending anything, the loop ends
      // normally, `message` stays empty and the general error below is thrown.
      for await (const block of socket) return String(block);
    } catch (error) {
      ({ message } = error as Error);
    }
    // Throws a new error, because the original has a code that would be mistaken for a lost database connection.
    throw new HttpError(500, message || 'No se pudo leer el conector');
  },

  async serial() {
    throw new HttpError(
      501,
      'Serial support is not installed in this runtime. The connection can be saved, but serial reads need the serial-port package in the runtime of the server.',
    );
  },

  async mock(config) {
    const { value, drift } = deviceSettings.mock(config);
    // The random factor runs from -1 to just below 1, so value 10 with drift 0.5 gives between 9.5
    // and 10.5. With drift 0 the result is the rounded value itself.
    return String(roundQuantity(value + drift * (2 * Math.random() - 1)));
  },
};
