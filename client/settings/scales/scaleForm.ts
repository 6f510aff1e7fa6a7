import type { listConnections } from '../../../server/services/catalog/weightDeviceConnectionService.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import { pickFormValues } from '../../shell/records/mergeChanges.ts';
import { readQuantity, readSigned, writeQuantity } from '../../shell/values/amounts.ts';

/** Connection to a scale: by network, serial port, or simulated. */
export type Scale = ResponseData<typeof listConnections>[number];
export type ScaleType = Scale['device_type'];

export const SCALE_TYPES: readonly ScaleType[] = ['socket', 'serial', 'mock'];

/** Initial form values. Contains the settings of every type, so that switching the type keeps what was typed. */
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

/** Fields that are only valid together, so that a merge never mixes stored and typed values. */
export const SCALE_FIELD_GROUPS = [
  ['device_type', 'config'],
  ['parser_mode', 'parser_regex'],
];

const writeSetting = (value: unknown) =>
  typeof value === 'number' ? writeQuantity(value) : String(value ?? '');

export const valuesOf = (scale: Scale): ScaleValues => ({
  ...pickFormValues(scale, NEW_SCALE),
  unit_id: String(scale.unit_id ?? ''),
  config: {
    ...NEW_SCALE.config,
    ...Object.fromEntries(Object.entries(scale.config).map(([name, value]) => [name, writeSetting(value)])),
  },
});

const TEXTS = ['host', 'port_path', 'parity', 'delimiter'];

/** Request body of a scale. The server ignores settings of other types, and replaces invalid numbers by defaults. */
export const scaleOf = ({ config, ...values }: ScaleValues) => ({
  ...values,
  parser_regex: values.parser_mode === 'regex' ? values.parser_regex : '',
  config: Object.fromEntries(
    Object.entries(config).map(([name, typed]) => [
      name,
      TEXTS.includes(name) ? typed : readSigned(typed, readQuantity),
    ]),
  ),
});
