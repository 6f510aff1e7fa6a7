import { CircleAlert, CircleCheck, CloudOff, Info, type LucideIcon, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from './Button.tsx';
import { classes, type Tone } from './classes.ts';
import './signs.css';

const ICONS: Record<Tone, LucideIcon> = {
  brand: Info,
  good: CircleCheck,
  warn: TriangleAlert,
  bad: CircleAlert,
};

/** A state in a word. */
export function Badge({ tone, children }: { tone?: Tone; children: ReactNode }) {
  return <span className={classes('badge', tone)}>{children}</span>;
}

/** Something to know before going on. A bad one is also read aloud at once. */
export function Notice({ tone, icon, children }: { tone: Tone; icon?: LucideIcon; children: ReactNode }) {
  const Icon = icon ?? ICONS[tone];
  return (
    <div className={`notice ${tone}`} role={tone === 'bad' ? 'alert' : 'status'}>
      <Icon aria-hidden />
      <div>{children}</div>
    </div>
  );
}

interface EmptyProps {
  icon: LucideIcon;
  title: string;
  /** What will stand here. */
  children?: ReactNode;
  /** The first step. */
  action?: ReactNode;
}

export function Empty({ icon: Icon, title, children, action }: EmptyProps) {
  return (
    <div className="empty">
      <Icon aria-hidden className="large" />
      <h2>{title}</h2>
      {children && <p className="note">{children}</p>}
      {action}
    </div>
  );
}

/** Something that was asked for, and can be asked for again. */
export interface FailedReading {
  /** Its message is in the user's language. */
  error: Pick<Error, 'message'> | null;
  isFetching: boolean;
  refetch: () => unknown;
}

/** Stands where something should have been loaded, so that nobody takes a failure for an empty shop. */
export function Failure({ of: { error, isFetching, refetch } }: { of: FailedReading }) {
  const { t } = useTexts();
  return (
    <div className="empty bad" role="alert">
      <CloudOff aria-hidden className="large" />
      <h2>{t('controls.failed')}</h2>
      <p className="note">{error?.message}</p>
      <Button isBusy={isFetching} onClick={() => refetch()}>
        {t('controls.retry')}
      </Button>
    </div>
  );
}

/** The shape of what will come. */
export const Skeleton = ({ width }: { width: string }) => <span className="skeleton" style={{ width }} />;

/** The shape of a record that will come. */
export const SkeletonLines = () => ['40%', '70%', '55%'].map(width => <Skeleton key={width} width={width} />);

/** Stands in the place of a record that is still being read, or could not be. */
export const Unread = ({ of: reading }: { of: FailedReading }) =>
  reading.error ? <Failure of={reading} /> : <SkeletonLines />;

/** The same in a card. */
export const UnreadCard = ({ of: reading }: { of: FailedReading }) => (
  <div className="card-body stack" aria-busy={!reading.error}>
    <Unread of={reading} />
  </div>
);
