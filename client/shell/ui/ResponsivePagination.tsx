import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useTexts } from '../texts/useTexts.ts';
import { Button, IconButton } from './Button.tsx';
import { pagesAround } from './pagesAround.ts';
import './responsivePagination.css';

interface ResponsivePaginationProps {
  page: number;
  pages: number;
  /** Plural name of the rows, because a screen may have several lists. */
  noun: string;
  onTurn: (page: number) => void;
}

export function ResponsivePagination({ page, pages, noun, onTurn }: ResponsivePaginationProps) {
  const { t } = useTexts();
  if (pages < 2) return null;
  return (
    <nav className="pager" aria-label={`${t('controls.pages')}: ${noun}`}>
      <IconButton
        icon={ChevronLeft}
        label={t('common.previous')}
        disabled={page <= 1}
        onClick={() => onTurn(page - 1)}
      />
      <span className="not-phone">
        {pagesAround(page, pages).map(({ number, isGap }) =>
          isGap ? (
            <span key={number} className="note">
              …
            </span>
          ) : (
            <Button
              key={number}
              kind="quiet"
              aria-current={number === page ? 'page' : undefined}
              onClick={() => onTurn(number)}
            >
              {number}
            </Button>
          ),
        )}
      </span>
      <span className="phone-only">
        {page} / {pages}
      </span>
      <IconButton
        icon={ChevronRight}
        label={t('common.next')}
        disabled={page >= pages}
        onClick={() => onTurn(page + 1)}
      />
    </nav>
  );
}
