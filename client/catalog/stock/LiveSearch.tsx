import { startTransition, useState } from 'react';
import { SearchBox } from '../../shell/ui/ListCard.tsx';

interface LiveSearchProps {
  label: string;
  onSearch: (text: string) => void;
}

/** Narrows a list at every key. The letter shows before thousands of rows have been looked through. */
export function LiveSearch({ label, onSearch }: LiveSearchProps) {
  const [typed, setTyped] = useState('');
  const type = (text: string) => {
    setTyped(text);
    startTransition(() => onSearch(text.toLowerCase()));
  };
  return <SearchBox search={{ typed, type }} label={label} />;
}
