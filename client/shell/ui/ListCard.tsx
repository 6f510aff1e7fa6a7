import { Search, X } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { PAGE_SIZES, type Pages } from '../records/lists.ts';
import type { Dictionary } from '../texts/translator.ts';
import { useTexts } from '../texts/useTexts.ts';
import { formatQuantity } from '../values/formatting.ts';
import { IconButton } from './Button.tsx';
import { CardHead } from './CardHead.tsx';
import { Options } from './Field.tsx';
import { ResponsivePagination } from './ResponsivePagination.tsx';
import { typedOver } from './typedOver.ts';
import { useKeptFocus } from './useKeptFocus.ts';
import './listCard.css';

interface SearchBoxProps {
  search: { typed: string; type: (text: string) => void };
  label: string;
}

export function SearchBox({ search, label }: SearchBoxProps) {
  const { t } = useTexts();
  const input = useRef<HTMLInputElement>(null);
  const clear = () => {
    search.type('');
    input.current?.focus();
  };
  return (
    <label className="input">
      <Search aria-hidden />
      <input
        ref={input}
        // In a dialog it belongs to no form: Enter stores nothing.
        form=""
        aria-label={label}
        placeholder={label}
        value={search.typed}
        onChange={event => search.type(event.target.value)}
        // The next search takes the place of the last one.
        {...typedOver}
      />
      {search.typed && <IconButton icon={X} label={t('controls.clearSearch')} onClick={clear} />}
    </label>
  );
}

/** What is counted. */
export type Noun = keyof Dictionary['nouns'];

interface ListCardProps {
  title: string;
  note?: ReactNode;
  /** The next step. */
  action?: ReactNode;
  /** Search and filters. */
  tools?: ReactNode;
  list: Pages;
  noun: Noun;
  /** Lets the user choose how many rows a page has. */
  hasSizes?: boolean;
  children: ReactNode;
}

/** The frame of every list: title and action, tools, the list itself, and its pages. */
export function ListCard({ title, note, action, tools, list, noun, hasSizes, children }: ListCardProps) {
  const { t } = useTexts();
  const { page, pages, size, resize, turnTo } = list;
  const place = useKeptFocus();
  return (
    <section ref={place} className="card">
      <CardHead title={title} note={note} tools={tools}>
        {action}
      </CardHead>
      {children}
      <footer className="list-foot">
        {hasSizes && <PageSize size={size} onChoose={resize} />}
        <p className="note">{whereOf(list, t(`nouns.${noun}`, { count: list.total }), t('common.of'))}</p>
        <ResponsivePagination page={page} pages={pages} noun={t(`nouns.${noun}`)} onTurn={turnTo} />
      </footer>
    </section>
  );
}

/** "6 - 10 de 23 productos", or how many there are when one page has them all. */
function whereOf({ page, pages, size, total }: Pages, noun: string, of: string) {
  if (total === undefined) return undefined;
  const all = `${formatQuantity(total)} ${noun}`;
  return pages > 1 ? `${(page - 1) * size + 1} - ${Math.min(page * size, total)} ${of} ${all}` : all;
}

function PageSize({ size, onChoose }: { size: number; onChoose: (size: number) => void }) {
  const { t } = useTexts();
  return (
    <label className="note page-size row">
      {t('common.show')}
      <select className="input" value={size} onChange={event => onChoose(Number(event.target.value))}>
        <Options of={PAGE_SIZES.map(each => [each, each || t('common.all')])} />
      </select>
      {t('common.perPage')}
    </label>
  );
}
