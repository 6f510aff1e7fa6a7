import { Pencil, Ruler } from 'lucide-react';
import { useState } from 'react';
import { useList } from '../../shell/records/lists.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { type Column, DataTable } from '../../shell/ui/DataTable.tsx';
import { ListCard, SearchBox } from '../../shell/ui/ListCard.tsx';
import { AddButton } from '../../shell/ui/ResponsiveButton.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import { foldText } from '../../shell/values/foldText.ts';
import type { MeasurementUnitRecord } from '../catalogTypes.ts';
import { MeasurementUnitModal } from './MeasurementUnitModal.tsx';
import { familyLabel } from './unitFamilies.ts';
import { useUnitColumns } from './useUnitColumns.tsx';

const PATH = '/measurement-units';

export default function MeasurementUnitsScreen() {
  const { t } = useTexts();
  const rights = useRights('products', { withCashiers: true });
  const [edited, setEdited] = useState<Partial<MeasurementUnitRecord>>();
  const units = useApiQuery<MeasurementUnitRecord[]>(`${PATH}?includeInactive=true`);
  const isFound = ({ name, symbol, code, family }: MeasurementUnitRecord, search: string) =>
    foldText([name, symbol, code, familyLabel(family, t)].join(' ')).includes(foldText(search));
  const list = useList<MeasurementUnitRecord>(PATH, {
    localRows: { ...units, narrowedBy: undefined, isFound },
  });
  const actions: Column<MeasurementUnitRecord> = {
    title: t('common.actions'),
    place: 'row-actions',
    cell: unit => <IconButton icon={Pencil} label={t('common.edit')} onClick={() => setEdited(unit)} />,
  };

  return (
    <ListCard
      title={t('measurementUnits.title')}
      note={`${t('measurementUnits.note')} ${t('measurementUnits.weightNote')}`}
      noun="measurementUnits"
      list={list}
      hasSizes
      action={rights.create && <AddButton label={t('measurementUnits.add')} onClick={() => setEdited({})} />}
      tools={<SearchBox search={list.search} label={t('measurementUnits.searchPlaceholder')} />}
    >
      <DataTable
        query={list.rows}
        columns={[...useUnitColumns(), ...(rights.update ? [actions] : [])]}
        keyOf={({ unit_id }) => unit_id}
        empty={<Empty icon={Ruler} title={t('measurementUnits.noUnits')} />}
      />
      {edited && <MeasurementUnitModal id={edited.unit_id} onClose={() => setEdited(undefined)} />}
    </ListCard>
  );
}
