import { ImageUp } from 'lucide-react';
import { type ChangeEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { canBeSmall } from '../session/smallPictures.ts';
import { Button } from './Button.tsx';

const LARGEST_PICTURE = 5 * 1024 * 1024;

interface PicturePickerProps {
  id?: string;
  disabled?: boolean;
  onPick: (picture: File) => void;
  /** The server would not take the file. */
  onRefuse: (reason: 'type' | 'size', file: File) => void;
  children: ReactNode;
}

/** Picks a picture from the device. */
export function PicturePicker({ id, disabled, onPick, onRefuse, children }: PicturePickerProps) {
  const input = useRef<HTMLInputElement>(null);
  const pick = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const [file] = target.files ?? [];
    // The same file can be picked again.
    target.value = '';
    if (!file) return;
    if (!file.type.startsWith('image/')) return onRefuse('type', file);
    if (file.size > LARGEST_PICTURE && !canBeSmall(file)) return onRefuse('size', file);
    onPick(file);
  };
  return (
    <>
      <Button icon={ImageUp} disabled={disabled} onClick={() => input.current?.click()}>
        {children}
      </Button>
      <input ref={input} id={id} type="file" accept="image/*" hidden onChange={pick} />
    </>
  );
}

/** Where the browser shows a file that was picked, for as long as it is needed. */
export function useAddressOf(file: File | undefined) {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    const picked = file && URL.createObjectURL(file);
    setAddress(picked);
    return () => {
      if (picked) URL.revokeObjectURL(picked);
    };
  }, [file]);
  return address;
}
