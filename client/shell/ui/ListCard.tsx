import { Search, X } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import type { useSearchField } from '../lists.ts';
import { useTexts } from '../texts/useTexts.ts';
import { IconButton } from './Button.tsx';
import { Pager } from './Pager.tsx';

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
  list: { page: number; pages: number; total: number; turnTo: (page: number) => void };
  /** What is counted, as in "products". */
  noun: string;
  children: ReactNode;
}

/** The frame of every list: title and action, tools, the list itself, and its pages. */
export function ListCard({ title, action, tools, list, noun, children }: ListCardProps) {
  return (
    <section className="card">
      <div className="list-head">
        <h1 className="title">{title}</h1>
        {tools && <div className="tools">{tools}</div>}
        {action && <div className="actions">{action}</div>}
      </div>
      {children}
      <footer className="list-foot">
        <p className="note">
          {list.total} {noun.toLowerCase()}
        </p>
        <Pager page={list.page} pages={list.pages} onTurn={list.turnTo} />
      </footer>
    </section>
  );
}
