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

/** Status in one word. */
export function Badge({ tone, children }: { tone?: Tone; children: ReactNode }) {
  return <span className={classes('badge', tone)}>{children}</span>;
}

/** Message that is part of the screen. Screen readers announce a bad one at once. */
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
  /** Explains what will be shown here. */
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

/** A query, as far as `Failure` needs it. */
export interface FailedQuery {
  /** The message is in the user's language. */
  error: Pick<Error, 'message'> | null;
  isFetching: boolean;
  refetch: () => unknown;
}

/** Shown instead of data that could not be loaded, so that a failure is not taken for an empty list. */
export function Failure({ of: { error, isFetching, refetch } }: { of: FailedQuery }) {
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

/** Placeholder while a text loads. */
export const Skeleton = ({ width }: { width: string }) => <span className="skeleton" style={{ width }} />;

/** Placeholder while a record loads. */
export const SkeletonLines = () => ['40%', '70%', '55%'].map(width => <Skeleton key={width} width={width} />);

/** Placeholder while a record loads, or the failure. */
export const LoadingOrFailure = ({ of: reading }: { of: FailedQuery }) =>
  reading.error ? <Failure of={reading} /> : <SkeletonLines />;

/** `LoadingOrFailure` inside a card. */
export const LoadingOrFailureCard = ({ of: reading }: { of: FailedQuery }) => (
  <div className="card-body stack" aria-busy={!reading.error}>
    <LoadingOrFailure of={reading} />
  </div>
);
