import { FileText, RotateCw, SlidersHorizontal } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { MayChange } from '../../shell/ui/MayChange.tsx';
import { WordButton } from '../../shell/ui/WordButton.tsx';
import { useInvoicing } from './useInvoicingSetup.ts';

interface SetupHeadProps {
  showsInvoices: boolean;
  /** Toggles between invoices and setup. Undefined until an invoice was accepted. */
  onSwitch: (() => void) | undefined;
}

export function SetupHead({ showsInvoices, onSwitch }: SetupHeadProps) {
  const { t } = useTexts();
  const { loadInvoicingSetup, saveInvoicingConfiguration, isBusy } = useInvoicing();
  return (
    <CardHead
      className="reach"
      title={t('invoicing.title')}
      note={t(showsInvoices ? 'invoicing.invoicesNote' : 'invoicing.setupNote')}
      hasSpareNote
    >
      <WordButton
        icon={RotateCw}
        label={t('invoicing.refresh')}
        isBusy={loadInvoicingSetup.isPending}
        onClick={() => loadInvoicingSetup.mutate()}
      />
      {onSwitch && (
        <WordButton
          icon={showsInvoices ? SlidersHorizontal : FileText}
          label={t(showsInvoices ? 'invoicing.advanced' : 'invoicing.invoicesView')}
          onClick={onSwitch}
        />
      )}
      <MayChange resource="settings.additionalSettings">
        <Button kind="primary" isBusy={isBusy} onClick={() => saveInvoicingConfiguration.mutate()}>
          {t('common.save')}
        </Button>
      </MayChange>
    </CardHead>
  );
}
