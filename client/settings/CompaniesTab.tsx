/*
 * Lists companies and lets the user switch one on or off after a confirmation. A click on a row's
 * button stores that company in state, which opens the dialog; the dialog sends the change through
 * the outbox and closes when it is done. The company's active flag decides the direction
 * throughout, from icon and label to request path, texts and colour. The user's own company is
 * marked and cannot be deactivated from here.
 */
import { Building2, CirclePause, CirclePlay, RotateCw } from 'lucide-react';
import { useState } from 'react';
import type { listCompanies } from '../../server/services/access/companyService.ts';
import { toastService } from '../shell/notifications.ts';
import { useOutboxMutation } from '../shell/outbox/useOutboxMutation.ts';
import type { ResponseData } from '../shell/records/apiTypes.ts';
import { useApiQuery } from '../shell/records/useApiQuery.ts';
import { useSession } from '../shell/session/session.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { IconButton } from '../shell/ui/Button.tsx';
import { CardHead } from '../shell/ui/CardHead.tsx';
import { type Column, DataTable } from '../shell/ui/DataTable.tsx';
import { ConfirmationDialog } from '../shell/ui/Dialog.tsx';
import { ResponsiveButton } from '../shell/ui/ResponsiveButton.tsx';
import { Badge, Empty } from '../shell/ui/Signs.tsx';
import '../shell/ui/listCard.css';

type ListedCompany = ResponseData<typeof listCompanies>[number];

/**
 * Serves both as the address of the list and as the start of the path for a change.
 */
const PATH = '/companies';

/** Companies that the user manages: the own company, or all companies for the owner of the server. */
export function CompaniesTab() {
  const { t } = useTexts();
  // Undefined without a session; then no row is marked as the current company.
  const own = useSession()?.user.company_id;
  // The company awaiting confirmation, or undefined while no dialog is open. It is the record as
  // listed at the click.
  const [changing, setChanging] = useState<ListedCompany>();
  const companies = useApiQuery<ListedCompany[]>(PATH);
  // The outcome of refetch is read from its result, so a failed manual refresh also raises a
  // message.
  const reload = async () => {
    const { error } = await companies.refetch();
    if (error) toastService.error(t('companies.notRead'), error.message);
  };
  const columns: Column<ListedCompany>[] = [
    {
      title: t('companies.company'),
      place: 'item-cell',
      // Filtering drops a missing email together with its separator: the note is then just "ID 7",
      // with no dot after it.
      cell: ({ company_id, name, email }) => (
        <>
          <strong>{name}</strong> {company_id === own && <Badge tone="brand">{t('companies.current')}</Badge>}
          <p className="note">{[`ID ${company_id}`, email].filter(Boolean).join(' · ')}</p>
        </>
      ),
    },
    {
      title: t('common.status'),
      place: 'figure',
      cell: ({ is_active }) => (
        <Badge tone={is_active ? 'good' : 'warn'}>
          {t(is_active ? 'companies.operative' : 'companies.inactive')}
        </Badge>
      ),
    },
    {
      title: t('common.actions'),
      place: 'row-actions',
      cell: company => {
        // Blocks only the deactivation of the own company. If it is inactive, the button stays
        // usable, so it can be reactivated.
        const isOwn = company.company_id === own && company.is_active;
        // The word is used in text keys here, so it must keep matching the names under companies.
        const action = company.is_active ? 'deactivate' : 'reactivate';
        return (
          <IconButton
            icon={company.is_active ? CirclePause : CirclePlay}
            label={isOwn ? t('companies.notOwn') : t(`companies.${action}.title`)}
            disabled={isOwn}
            onClick={() => setChanging(company)}
          />
        );
      },
    },
  ];
  return (
    <section className="card">
      <CardHead title={t('companies.title')} note={t('companies.note')}>
        <ResponsiveButton
          icon={RotateCw}
          label={t('companies.refresh')}
          isBusy={companies.isFetching}
          onClick={reload}
        />
      </CardHead>
      <DataTable
        query={companies}
        columns={columns}
        keyOf={({ company_id }) => company_id}
        empty={<Empty icon={Building2} title={t('companies.empty')} />}
      />
      <footer className="list-foot">
        <p className="note">{t('companies.explanation')}</p>
      </footer>
      {changing && <CompanyActivationDialog company={changing} onClose={() => setChanging(undefined)} />}
    </section>
  );
}

/** Confirms before a company is deactivated or reactivated. */
function CompanyActivationDialog({ company, onClose }: { company: ListedCompany; onClose: () => void }) {
  const { t } = useTexts();
  // Derived from the state before the change: an active company gets deactivate. It selects the
  // texts and also ends the request path, so renaming it would alter the request.
  const action = company.is_active ? 'deactivate' : 'reactivate';
  const change = useOutboxMutation({
    // Company 7, while active, gives a POST to /companies/7/deactivate. The path says everything,
    // so no body is sent.
    change: () => ({ method: 'POST', path: `${PATH}/${company.company_id}/${action}` }),
    title: `${t(`companies.${action}.title`)}: ${company.name}`,
    done: t(`companies.${action}.done`),
    doneNote: t(`companies.${action}.doneNote`),
    failed: t('companies.notUpdated'),
    onDone: onClose,
  });
  // The dialog receives the whole mutation as saving, and confirming only starts it. Closing after
  // success is left to onDone above.
  return (
    <ConfirmationDialog
      title={t(`companies.${action}.title`)}
      action={t(`companies.${action}.action`)}
      tone={company.is_active ? 'bad' : 'brand'}
      saving={change}
      onClose={onClose}
      onConfirm={() => change.mutate(undefined)}
    >
      {t(`companies.${action}.question`, { name: company.name })}
    </ConfirmationDialog>
  );
}
