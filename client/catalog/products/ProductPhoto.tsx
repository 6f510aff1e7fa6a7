import { Image, ImageUp, X } from 'lucide-react';
import { type ChangeEvent, useEffect, useRef, useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { pictureAddress } from '../../shell/start/device.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';
import type { PictureChange } from './productForm.ts';

const LARGEST_PICTURE = 5 * 1024 * 1024;

interface ProductPhotoProps {
  /** The picture that the product has so far. */
  stored: string | null | undefined;
  picture: PictureChange;
  onChange: (picture: PictureChange) => void;
}

export function ProductPhoto({ stored, picture, onChange }: ProductPhotoProps) {
  const { t } = useTexts();
  const input = useRef<HTMLInputElement>(null);
  const picked = useAddressOf(picture || undefined);
  const preview = picture === undefined ? pictureAddress(stored) : picked;

  const pick = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const [file] = target.files ?? [];
    // The same file can be picked again.
    target.value = '';
    if (!file) return;
    const isPicture = file.type.startsWith('image/');
    if (isPicture && file.size <= LARGEST_PICTURE) return onChange(file);
    const reason = isPicture ? 'modals.product.imageTooLarge' : 'modals.product.invalidImageType';
    toastService.error(t('common.error'), t(reason));
  };

  return (
    <>
      <FormHead title={t('modals.product.image')} note={t('modals.product.imageNote')} />
      <div className="with-sign whole">
        {preview ? (
          <img className="picture" src={preview} alt={t('modals.product.preview')} />
        ) : (
          <>
            <span className="picture">
              <Image aria-hidden />
            </span>
            <div>
              <p>{t('modals.product.noImageSelected')}</p>
              <p className="note">{t('modals.product.imageHelper')}</p>
            </div>
          </>
        )}
        <Button icon={ImageUp} onClick={() => input.current?.click()}>
          {t('modals.product.chooseImage')}
        </Button>
        {preview && (
          <IconButton
            icon={X}
            label={t('modals.product.removeImage')}
            onClick={() => onChange(stored ? '' : undefined)}
          />
        )}
        <input ref={input} type="file" accept="image/*" hidden onChange={pick} />
      </div>
    </>
  );
}

/** Where the browser shows a file that was picked, for as long as it is needed. */
function useAddressOf(file: File | undefined) {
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
