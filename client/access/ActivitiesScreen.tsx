import { History } from 'lucide-react';
import { useState } from 'react';
import { useList } from '../shell/records/lists.ts';
import { useApiQuery } from '../shell/records/useApiQuery.ts';
import { useDateTime } from '../shell/session/companySettings.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import type { Tone } from '../shell/ui/classes.ts';
import { type Column, DataTable } from '../shell/ui/DataTable.tsx';
import { Options } from '../shell/ui/Field.tsx';
import { ListCard, SearchBox } from '../shell/ui/ListCard.tsx';
import { Badge, Empty } from '../shell/ui/Signs.tsx';
import { foldText } from '../shell/values/foldText.ts';
import type { Activity } from './accessTypes.ts';

const PATH = '/activities';

/** Activity log of the company: who did what, and when. */
export default function ActivitiesScreen() {
  const { t } = useTexts();
  const [action, setAction] = useState('');
  const [entity_type, setEntityType] = useState('');
  const actions = useUsedCodes('actions');
  const entityTypes = useUsedCodes('entity-types');
  const labelOf = useCodeLabels();
  /** The codes whose labels contain the search text: the log stores codes, but the user searches for labels. */
  const findCodes = (search: string) =>
    [...(actions.data ?? []), ...(entityTypes.data ?? [])]
      .filter(code => foldText(labelOf(code)).includes(foldText(search)))
      .join();
  const list = useList<Activity>(PATH, {
    parameters: { action, entity_type },
    searchParameters: search => ({ codes: findCodes(search) }),
    pageSize: 10,
  });
  return (
    <ListCard
      title={t('activities.activitiesManagement')}
      noun="activities"
      list={list}
      tools={
        <>
          <SearchBox search={list.search} label={t('activities.searchPlaceholder')} />
          <CodeFilter
            used={actions}
            label={t('activities.actionLabel')}
            all={t('activities.allActions')}
            value={action}
            onChoose={setAction}
          />
          <CodeFilter
            used={entityTypes}
            label={t('activities.entityTypeLabel')}
            all={t('activities.allTypes')}
            value={entity_type}
            onChoose={setEntityType}
          />
        </>
      }
    >
      <DataTable
        query={list.rows}
        keyOf={row => row.log_id}
        columns={useActivityColumns()}
        hasRowDetails={false}
        empty={<Empty icon={History} title={t('activities.noActivities')} />}
      />
    </ListCard>
  );
}

function useActivityColumns(): Column<Activity>[] {
  const { t } = useTexts();
  const formatTime = useDateTime();
  const labelOf = useCodeLabels();
  const typeOf = ({ entity_type }: Activity) => entity_type && labelOf(entity_type);
  const keyOf = ({ entity_id }: Activity) => entity_id && `#${entity_id}`;
  /** Entries of earlier versions lack the names of deleted users, so they show the number. */
  const nameOf = ({ user, user_id }: Activity) =>
    user?.full_name ||
    user?.username ||
    (user_id ? t('activities.userNumber', { user_id }) : t('activities.system'));
  return [
    {
      title: t('activities.user'),
      place: 'item-cell',
      cell: activity => (
        <>
          <strong>{nameOf(activity)}</strong>
          <p className="note phone-only">
            {typeOf(activity)} {keyOf(activity)}
          </p>
        </>
      ),
    },
    { title: t('activities.entityTypeLabel'), cell: typeOf },
    {
      title: t('activities.action'),
      place: 'figure',
      cell: ({ action }) => action && <ActivityActionBadge action={action} />,
    },
    { title: t('activities.entityId'), cell: keyOf },
    {
      title: t('activities.date'),
      place: 'detail',
      cell: ({ created_at }) => formatTime(created_at),
    },
  ];
}

/** Translates the codes of the log into labels. A code of an earlier version may have none, and is shown itself. */
function useCodeLabels() {
  const { wordFor } = useTexts();
  return (code: string) => wordFor(code).replaceAll('_', ' ').toUpperCase();
}

const TONES: Record<string, Tone> = {
  create: 'good',
  receive: 'good',
  update: 'brand',
  login: 'brand',
  logout: 'warn',
  cancel: 'warn',
  delete: 'bad',
};

function ActivityActionBadge({ action }: { action: string }) {
  const labelOf = useCodeLabels();
  return <Badge tone={TONES[action.toLowerCase()]}>{labelOf(action)}</Badge>;
}

/** The codes that occur in the company's log. */
const useUsedCodes = (column: 'actions' | 'entity-types') =>
  useApiQuery<string[]>(`${PATH}/filters/${column}`, { staleTime: 300_000 });

interface CodeFilterProps {
  used: ReturnType<typeof useUsedCodes>;
  label: string;
  all: string;
  value: string;
  onChoose: (value: string) => void;
}

/** Filters the log by one of the codes that occur in it. */
function CodeFilter({ used, label, all, value, onChoose }: CodeFilterProps) {
  const labelOf = useCodeLabels();
  return (
    <select
      className="input"
      aria-label={label}
      value={value}
      onChange={event => onChoose(event.target.value)}
      // Retries a failed read: the list of codes would otherwise stay empty until the screen is opened again.
      onFocus={() => used.isError && used.refetch()}
    >
      <option value="">{all}</option>
      <Options of={used.data?.map(each => [each, labelOf(each)])} />
    </select>
  );
}
