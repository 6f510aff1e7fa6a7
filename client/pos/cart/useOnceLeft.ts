import { type ChangeEvent, type KeyboardEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import { typedOver, useTypedOver } from '../../shell/ui/typedOver.ts';

/**
 * A field of the order. What is typed there counts once it is left, or with Enter: "12" is no "1" on its way, and what
 * another window charges meanwhile is no half of a price.
 */
export function useOnceLeft(text: string, take: (typed: string) => void) {
  /** None while the field shows what the order has. */
  const [typed, type] = useState<string>();
  const settle = () => {
    type(undefined);
    if (typed !== undefined && typed !== text) take(typed);
  };
  const value = typed ?? text;
  return {
    ...typedOver,
    ref: useTypedOver(value, typed !== undefined),
    value,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => type(target.value),
    onBlur: settle,
    onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
      if (event.key === 'Enter') flushSync(settle);
      typedOver.onKeyDown(event);
    },
  };
}
