import { startTransition, useState } from 'react';
import { SearchBox } from '../../shell/ui/ListCard.tsx';

interface LiveSearchProps {
  label: string;
  onSearch: (text: string) => void;
}

/** Search field that filters at every key. The transition shows the letter before thousands of rows are filtered. */
export function LiveSearch({ label, onSearch }: LiveSearchProps) {
  const [typed, setTyped] = useState('');
  const type = (text: string) => {
    setTyped(text);
    startTransition(() => onSearch(text.toLowerCase()));
  };
  return <SearchBox search={{ typed, type }} label={label} />;
}
