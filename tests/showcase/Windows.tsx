import { useState } from 'react';
import { toastService } from '../../client/shell/notifications.ts';
import { Button } from '../../client/shell/ui/Button.tsx';
import { DetailsList } from '../../client/shell/ui/DetailsList.tsx';
import { ConfirmationDialog, Dialog } from '../../client/shell/ui/Dialog.tsx';
import { TextField } from '../../client/shell/ui/Field.tsx';
import { FormDialog } from '../../client/shell/ui/FormDialog.tsx';
import { AmountField } from '../../client/shell/ui/NumberField.tsx';
import { Specimen } from './Specimen.tsx';

type Opened = 'form' | 'confirmation' | 'details';

export function Windows() {
  const [opened, open] = useState<Opened>();
  const close = () => open(undefined);
  return (
    <Specimen title="Ventanas">
      <div className="row">
        <Button onClick={() => open('form')}>Formulario</Button>
        <Button onClick={() => open('confirmation')}>Confirmación</Button>
        <Button onClick={() => open('details')}>Detalles</Button>
        <Button onClick={() => toastService.success('Producto Creado', 'Ya puedes venderlo.')}>Aviso</Button>
        <Button onClick={() => toastService.error('No se pudo abrir la caja')}>Aviso de error</Button>
      </div>
      {opened === 'form' && (
        <FormDialog
          title="Crear producto o servicio"
          submit="Crear Producto"
          onSubmit={close}
          onClose={close}
        >
          <TextField label="Nombre" isWhole />
          <AmountField label="Precio de costo" />
          <AmountField label="Precio de venta" note="Con impuestos." />
        </FormDialog>
      )}
      {opened === 'confirmation' && (
        <ConfirmationDialog title="Eliminar Producto" action="Eliminar" onConfirm={close} onClose={close}>
          ¿Seguro que quieres eliminar <strong>Panela redonda 500 g</strong>?
        </ConfirmationDialog>
      )}
      {opened === 'details' && (
        <Dialog title="Cliente" onClose={close}>
          <DetailsList details={[['Nombre', 'Ana Lucía Benavides']]} />
        </Dialog>
      )}
    </Specimen>
  );
}
