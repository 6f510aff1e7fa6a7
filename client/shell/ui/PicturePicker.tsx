import { ImageUp } from 'lucide-react';
import { type ChangeEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { canBeSmall } from '../session/smallPictures.ts';
import { Button } from './Button.tsx';

const MAX_PICTURE_BYTES = 5 * 1024 * 1024;

interface PicturePickerProps {
  id?: string;
  disabled?: boolean;
  onPick: (picture: File) => void;
  /** Called if the server would refuse the file. */
  onRefuse: (reason: 'type' | 'size', file: File) => void;
  children: ReactNode;
}

/** Button that opens the file dialog for a picture. */
export function PicturePicker({ id, disabled, onPick, onRefuse, children }: PicturePickerProps) {
  const input = useRef<HTMLInputElement>(null);
  const handleFile = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const [file] = target.files ?? [];
    // Reset, so that choosing the same file again triggers an event.
    target.value = '';
    if (!file) return;
    if (!file.type.startsWith('image/')) return onRefuse('type', file);
    if (file.size > MAX_PICTURE_BYTES && !canBeSmall(file)) return onRefuse('size', file);
    onPick(file);
  };
  return (
    <>
      <Button icon={ImageUp} disabled={disabled} onClick={() => input.current?.click()}>
        {children}
      </Button>
      <input ref={input} id={id} type="file" accept="image/*" hidden onChange={handleFile} />
    </>
  );
}

/** Where the browser shows a file that was picked, for as long as it is needed. */
export function useObjectUrl(file: File | undefined) {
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
