/*
 * Renders a button that carries the selection text while a report is limited to some places. The
 * dialog is mounted only while open, so each opening remembers the selection of that moment for
 * its cancel button.
 */
import { MapPin } from 'lucide-react';
import { useState } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { DashboardScopeFilterDialog } from './DashboardScopeFilterDialog.tsx';
import type { Scope } from './useScope.ts';

/** Shows the places that a report covers, and opens the dialog to select them. */
export function ScopeButton({ scope }: { scope: Scope }) {
  const { t } = useTexts();
  const [isOpen, setOpen] = useState(false);
  const isNarrowed = scope.count > 0;
  // Stays below the hooks, which React needs in the same order on each render.
  if (!scope.mayChoose) return null;
  return (
    <>
      <Button icon={MapPin} kind={isNarrowed ? 'soft' : undefined} onClick={() => setOpen(true)}>
        <span className="word">{isNarrowed ? scope.text : t('scope.places')}</span>
      </Button>
      {isOpen && <DashboardScopeFilterDialog scope={scope} onClose={() => setOpen(false)} />}
    </>
  );
}
