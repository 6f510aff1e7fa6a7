import { Image, X } from 'lucide-react';
import { toastService } from '../../shell/notifications.ts';
import { pictureAddress } from '../../shell/start/device.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';
import { PicturePicker, useObjectUrl } from '../../shell/ui/PicturePicker.tsx';

interface ProductImageFieldProps {
  /** Path of the stored image, or the picked file; an empty string for none. */
  image: string | File;
  onChange: (image: string | File) => void;
}

export function ProductImageField({ image, onChange }: ProductImageFieldProps) {
  const { t } = useTexts();
  const picked = useObjectUrl(image instanceof File ? image : undefined);
  const preview = image instanceof File ? picked : pictureAddress(image);

  const refuse = (reason: 'type' | 'size') =>
    toastService.error(
      t('common.error'),
      t(reason === 'type' ? 'modals.product.invalidImageType' : 'modals.product.imageTooLarge'),
    );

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
        <PicturePicker onPick={onChange} onRefuse={refuse}>
          {t('modals.product.chooseImage')}
        </PicturePicker>
        {preview && (
          <IconButton icon={X} label={t('modals.product.removeImage')} onClick={() => onChange('')} />
        )}
      </div>
    </>
  );
}
