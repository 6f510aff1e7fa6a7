import { Options, SelectField } from '../ui/Field.tsx';
import { type VolumeUnit, volumeUnits } from './volumes.ts';

interface VolumeUnitFieldProps {
  label: string;
  value: VolumeUnit;
  onChoose: (unit: VolumeUnit) => void;
  units?: readonly VolumeUnit[];
}

/** Field to choose the unit in which a volume is typed. */
export function VolumeUnitField({ label, value, onChoose, units = volumeUnits }: VolumeUnitFieldProps) {
  return (
    <SelectField
      label={label}
      value={value.key}
      onChange={({ target }) => onChoose(units.find(({ key }) => key === target.value) ?? value)}
    >
      <Options of={units.map(({ key, symbol }) => [key, symbol])} />
    </SelectField>
  );
}
