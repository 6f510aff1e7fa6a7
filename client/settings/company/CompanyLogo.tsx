/*
 * Shows the company's logo with controls to pick, replace or remove it. It changes nothing on the
 * server itself: picks and removals go to the caller through onPick and onRemove, and refused
 * files end in a toast here. A picked file takes precedence over the stored logo in the preview.
 */
import { Image, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { pictureAddress } from '../../shell/start/device.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { PicturePicker, useObjectUrl } from '../../shell/ui/PicturePicker.tsx';
import { ResponsiveButton } from '../../shell/ui/ResponsiveButton.tsx';
import '../../shell/ui/field.css';

interface CompanyLogoProps {
  /**
   * Path of the current logo. Null and an empty string both count as no logo.
   */
  stored: string | null;
  /** Picture that is uploaded when the form is saved. */
  picked: File | undefined;
  isBusy: boolean;
  onPick: (picture: File) => void;
  onRemove: () => void;
}

export function CompanyLogo({ stored, picked, isBusy, onPick, onRemove }: CompanyLogoProps) {
  const { t } = useTexts();
  // Holds the address that failed to load rather than a flag. A different address is therefore
  // tried at once, with no reset needed, while the failed one keeps its placeholder icon.
  const [broken, setBroken] = useState<string>();
  const preview = useObjectUrl(picked);
  // A picked file is shown through its object URL, since it has no address on the server yet.
  const address = picked ? preview : pictureAddress(stored);
  const hasLogo = Boolean(picked || stored);
  // Called by the picker with the reason for refusing a file. The reason selects both the title
  // and its "Desc" text.
  const refuse = (reason: 'type' | 'size', picture: File) => {
    const fault = reason === 'type' ? 'invalidFileType' : 'fileTooLarge';
    // Bytes to mebibytes with two decimals: 3,670,016 bytes become "3.50".
    const size = (picture.size / 1024 / 1024).toFixed(2);
    toastService.error(t(`organizationSettings.${fault}`), t(`organizationSettings.${fault}Desc`, { size }));
  };
  return (
    <div className="field">
      <span className="label">{t('organizationSettings.logoLabel')}</span>
      <div className="with-sign">
        {address && address !== broken ? (
          <img
            className="picture"
            src={address}
            alt={t('organizationSettings.logoLabel')}
            onError={() => setBroken(address)}
          />
        ) : (
          <span className="picture">
            <Image aria-hidden />
          </span>
        )}
        <PicturePicker id="logo-upload" disabled={isBusy} onPick={onPick} onRefuse={refuse}>
          {t(hasLogo ? 'organizationSettings.changeLogo' : 'organizationSettings.uploadLogo')}
        </PicturePicker>
        {hasLogo && (
          <ResponsiveButton
            kind="quiet"
            icon={Trash2}
            label={t('organizationSettings.removeLogo')}
            disabled={isBusy}
            onClick={onRemove}
          />
        )}
      </div>
      {picked && (
        <p>
          ✓ {t('organizationSettings.logoFileSelected')}: {picked.name}
        </p>
      )}
      <p className="note">{t('organizationSettings.logoUploadRecommendation')}</p>
    </div>
  );
}
