import { useState } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { TextField } from '../../shell/ui/Field.tsx';
import { openUndecidedField } from '../../shell/ui/openUndecidedField.ts';
import { useInvoicingContext } from './useInvoicingSetup.ts';

/** Queries the status of a submission by its ZipKey. Preset to the first one in the list of documents. */
export function ZipKeyCheck() {
  const { t } = useTexts();
  const { documents, isReady, isBusy, test, checkZipKeyStatus, createTestDocument } = useInvoicingContext();
  const [typed, type] = useState<string>();
  const first = documents.data?.find(({ dian_track_id }) => dian_track_id)?.dian_track_id;
  const zipKey = typed ?? first ?? '';
  return (
    <>
      <TextField
        isWhole
        label={t('invoicing.tests.zipKey')}
        autoComplete="off"
        value={zipKey}
        onChange={event => type(event.target.value)}
      />
      <div className="with-sign whole">
        <Button
          isBusy={checkZipKeyStatus.isPending}
          disabled={!zipKey.trim()}
          onClick={() => checkZipKeyStatus.mutate({ zipKey })}
        >
          {t('invoicing.tests.checkZipKey')}
        </Button>
        <Button
          isBusy={isBusy}
          disabled={!isReady}
          onClick={({ currentTarget }) =>
            openUndecidedField(currentTarget.closest('fieldset')) || createTestDocument.mutate(test)
          }
        >
          {t('invoicing.tests.create')}
        </Button>
      </div>
    </>
  );
}
