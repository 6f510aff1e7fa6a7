import { FileText, RotateCw, SlidersHorizontal } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { PermissionFieldset } from '../../shell/ui/PermissionFieldset.tsx';
import { ResponsiveButton } from '../../shell/ui/ResponsiveButton.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

interface SetupHeadProps {
  showsInvoices: boolean;
  /** Toggles between invoices and setup. Undefined until an invoice was accepted. */
  onSwitch: (() => void) | undefined;
}

export function SetupHead({ showsInvoices, onSwitch }: SetupHeadProps) {
  const { t } = useTexts();
  const { loadInvoicingSetup, saveInvoicingConfiguration, isBusy } = useInvoicingContext();
  return (
    <CardHead
      className="reach"
      title={t('invoicing.title')}
      note={t(showsInvoices ? 'invoicing.invoicesNote' : 'invoicing.setupNote')}
      hasSpareNote
    >
      <ResponsiveButton
        icon={RotateCw}
        label={t('invoicing.refresh')}
        isBusy={loadInvoicingSetup.isPending}
        onClick={() => loadInvoicingSetup.mutate()}
      />
      {onSwitch && (
        <ResponsiveButton
          icon={showsInvoices ? SlidersHorizontal : FileText}
          label={t(showsInvoices ? 'invoicing.advanced' : 'invoicing.invoicesView')}
          onClick={onSwitch}
        />
      )}
      <PermissionFieldset resource="settings.additionalSettings">
        <Button kind="primary" isBusy={isBusy} onClick={() => saveInvoicingConfiguration.mutate()}>
          {t('common.save')}
        </Button>
      </PermissionFieldset>
    </CardHead>
  );
}
