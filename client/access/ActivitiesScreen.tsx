import { History } from 'lucide-react';
import { useState } from 'react';
import { useList } from '../shell/records/lists.ts';
import { useReading } from '../shell/records/useReading.ts';
import { useDateTime } from '../shell/session/companySettings.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import type { Tone } from '../shell/ui/classes.ts';
import { type Column, DataTable } from '../shell/ui/DataTable.tsx';
import { Options } from '../shell/ui/Field.tsx';
import { ListCard, SearchBox } from '../shell/ui/ListCard.tsx';
import { Badge, Empty } from '../shell/ui/Signs.tsx';
import { plainText } from '../shell/values/plainText.ts';
import type { Activity } from './people.ts';

const PATH = '/activities';

/** Who did what, and when. */
export default function ActivitiesScreen() {
  const { t } = useTexts();
  const [action, setAction] = useState('');
  const [entity_type, setEntityType] = useState('');
  const actions = useUsedCodes('actions');
  const entityTypes = useUsedCodes('entity-types');
  const write = useWords();
  /** The log stores codes, and the user searches for the words that the screen shows for them. */
  const codesLike = (search: string) =>
    [...(actions.data ?? []), ...(entityTypes.data ?? [])]
      .filter(code => plainText(write(code)).includes(plainText(search)))
      .join();
  const list = useList<Activity>(PATH, {
    parameters: { action, entity_type },
    searchParameters: search => ({ codes: codesLike(search) }),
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
        isWhole
        empty={<Empty icon={History} title={t('activities.noActivities')} />}
      />
    </ListCard>
  );
}

function useActivityColumns(): Column<Activity>[] {
  const { t } = useTexts();
  const writeTime = useDateTime();
  const write = useWords();
  const typeOf = ({ entity_type }: Activity) => entity_type && write(entity_type);
  const keyOf = ({ entity_id }: Activity) => entity_id && `#${entity_id}`;
  /** Earlier versions forgot the names of deleted users. */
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
      cell: ({ created_at }) => writeTime(created_at),
    },
  ];
}

/** What the log calls by a code. Those of earlier versions may have no word any more. */
function useWords() {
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
  const write = useWords();
  return <Badge tone={TONES[action.toLowerCase()]}>{write(action)}</Badge>;
}

/** The codes that the log of this company holds. */
const useUsedCodes = (column: 'actions' | 'entity-types') =>
  useReading<string[]>(`${PATH}/filters/${column}`, { staleTime: 300_000 });

interface CodeFilterProps {
  used: ReturnType<typeof useUsedCodes>;
  label: string;
  all: string;
  value: string;
  onChoose: (value: string) => void;
}

/** Narrows the list to one of the codes that it has. */
function CodeFilter({ used, label, all, value, onChoose }: CodeFilterProps) {
  const write = useWords();
  return (
    <select
      className="input"
      aria-label={label}
      value={value}
      onChange={event => onChoose(event.target.value)}
      // Without an answer it would offer nothing for as long as the screen is open.
      onFocus={() => used.isError && used.refetch()}
    >
      <option value="">{all}</option>
      <Options of={used.data?.map(each => [each, write(each)])} />
    </select>
  );
}
