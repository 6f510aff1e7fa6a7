import { startTransition, useState } from 'react';
import { SearchBox } from '../../shell/ui/ListCard.tsx';
import { foldText } from '../../shell/values/foldText.ts';

interface LiveSearchProps {
  label: string;
  /** `text` is normalized by `foldText`. */
  onSearch: (text: string) => void;
}

/** Search field that filters at every key. The transition shows the letter before thousands of rows are filtered. */
export function LiveSearch({ label, onSearch }: LiveSearchProps) {
  const [typed, setTyped] = useState('');
  const type = (text: string) => {
    setTyped(text);
    startTransition(() => onSearch(foldText(text)));
  };
  return <SearchBox search={{ typed, type }} label={label} />;
}
