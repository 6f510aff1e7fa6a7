import { useEffect, useRef } from 'react';

/** Prepares the page for printing what has the reference: a roll has no pages, so the paper is as long as that. */
export function usePrintedReceipt(title: string | undefined) {
  const receipt = useRef<HTMLElement>(null);
  useEffect(() => {
    if (!title || !receipt.current) return;
    const paper = document.createElement('style');
    paper.textContent = `@page { size: 80mm ${receipt.current.offsetHeight + 1}px; margin: 0 }`;
    document.head.append(paper);
    // The printed document is named after the page.
    const pageTitle = document.title;
    document.title = title;
    return () => {
      paper.remove();
      document.title = pageTitle;
    };
  }, [title]);
  return receipt;
}
