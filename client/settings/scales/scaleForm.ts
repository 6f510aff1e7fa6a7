import type { listConnections } from '../../../server/services/catalog/weightDeviceConnectionService.ts';
import { valuesIn } from '../../shell/records/recordValues.ts';
import type { Answer } from '../../shell/records/served.ts';
import { writeQuantity } from '../../shell/values/amounts.ts';

/** A way to a scale: over the network, on a serial port, or to one that is not there. */
export type Scale = Answer<typeof listConnections>[number];
export type ScaleType = Scale['device_type'];

export const SCALE_TYPES: readonly ScaleType[] = ['socket', 'serial', 'mock'];

/** What the form holds, with the settings of every type: changing the type loses nothing. */
export const NEW_SCALE = {
  name: '',
  device_type: 'socket' as ScaleType,
  unit_id: '',
  config: {
    host: '127.0.0.1',
    port: '4567',
    timeout_ms: '2500',
    port_path: 'COM3',
    baud_rate: '9600',
    parity: 'none',
    delimiter: '\\n',
    value: '1,25',
    drift: '0',
  },
  parser_mode: 'number' as Scale['parser_mode'],
  parser_regex: '',
  is_active: true,
  is_default: false,
};

export type ScaleValues = typeof NEW_SCALE;

/** What is set of a scale depends on its type, and a pattern is for those who have one of their own. */
export const SCALE_GROUPS = [
  ['device_type', 'config'],
  ['parser_mode', 'parser_regex'],
];

const writeSetting = (value: unknown) =>
  typeof value === 'number' ? writeQuantity(value) : String(value ?? '');

export const valuesOf = (scale: Scale): ScaleValues => ({
  ...valuesIn(scale, NEW_SCALE),
  unit_id: String(scale.unit_id ?? ''),
  config: {
    ...NEW_SCALE.config,
    ...Object.fromEntries(Object.entries(scale.config).map(([name, value]) => [name, writeSetting(value)])),
  },
});

const TEXTS = ['host', 'port_path', 'parity', 'delimiter'];

/** What the server stores. It takes the settings of the chosen type alone, and the usual one for an unreadable number. */
export const scaleOf = ({ config, ...values }: ScaleValues) => ({
  ...values,
  parser_regex: values.parser_mode === 'regex' ? values.parser_regex : '',
  config: Object.fromEntries(
    Object.entries(config).map(([name, typed]) => [
      name,
      TEXTS.includes(name) ? typed : Number(typed.replace(',', '.')),
    ]),
  ),
});
