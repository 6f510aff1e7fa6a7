import { Search, X } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { type List, PAGE_SIZES, type useSearchField } from '../lists.ts';
import { useTexts } from '../texts/useTexts.ts';
import { IconButton } from './Button.tsx';
import { ResponsivePagination } from './ResponsivePagination.tsx';

interface SearchBoxProps {
  search: ReturnType<typeof useSearchField>;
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
        aria-label={label}
        placeholder={label}
        value={search.typed}
        onChange={event => search.type(event.target.value)}
      />
      {search.typed && <IconButton icon={X} label={t('controls.clear')} onClick={clear} />}
    </label>
  );
}

interface ListCardProps {
  title: string;
  /** The next step. */
  action?: ReactNode;
  /** Search and filters. */
  tools?: ReactNode;
  list: List;
  /** What is counted, as in "products". */
  noun: string;
  /** Lets the user choose how many rows a page has. */
  hasSizes?: boolean;
  children: ReactNode;
}

/** The frame of every list: title and action, tools, the list itself, and its pages. */
export function ListCard({ title, action, tools, list, noun, hasSizes, children }: ListCardProps) {
  const { t } = useTexts();
  const { page, pages, total, size } = list;
  const shown = pages > 1 && `${(page - 1) * size + 1} - ${Math.min(page * size, total)} ${t('common.of')} `;
  return (
    <section className="card">
      <div className="list-head">
        <h1 className="title">{title}</h1>
        {tools && <div className="tools">{tools}</div>}
        {action && <div className="actions">{action}</div>}
      </div>
      {children}
      <footer className="list-foot">
        {hasSizes && <PageSize size={size} onChoose={list.resize} />}
        <p className="note">
          {shown}
          {total} {noun.toLowerCase()}
        </p>
        <ResponsivePagination page={page} pages={pages} onTurn={list.turnTo} />
      </footer>
    </section>
  );
}

function PageSize({ size, onChoose }: { size: number; onChoose: (size: number) => void }) {
  const { t } = useTexts();
  return (
    <label className="note page-size">
      {t('controls.show')}
      <select className="input" value={size} onChange={event => onChoose(Number(event.target.value))}>
        {PAGE_SIZES.map(each => (
          <option key={each} value={each}>
            {each || t('controls.all')}
          </option>
        ))}
      </select>
      {t('controls.perPage')}
    </label>
  );
}
