import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { onTestFinished, test } from 'vitest';
import '../support/builtClient.ts';
import { aBrowserUser } from '../support/otherBrowsers.ts';
import { address, anOwner } from '../support/server.ts';

/** A proxy in front of the server, whose connections can be cut. */
async function aProxy() {
  const sockets = new Set<Socket>();
  let isCut = false;
  const way = createServer(socket => {
    if (isCut) return socket.destroy();
    const server = connect(Number(new URL(address).port), '127.0.0.1');
    for (const [end, other] of [[socket, server] as const, [server, socket] as const]) {
      sockets.add(end);
      end.pipe(other);
      end.on('error', () => other.destroy());
      end.on('close', () => sockets.delete(end) && other.destroy());
    }
  }).listen(0, '127.0.0.1');
  await once(way, 'listening');
  const cut = (isAway: boolean) => {
    isCut = isAway;
    if (isCut) for (const socket of sockets) socket.destroy();
  };
  onTestFinished(() => {
    cut(true);
    way.close();
  });
  return { cut, address: `http://127.0.0.1:${(way.address() as AddressInfo).port}` };
}

test('a screen that was first opened without the network opens once that is back', async () => {
  const owner = await anOwner();
  const network = await aProxy();
  const rosa = await aBrowserUser();
  await rosa.open(`${network.address}/login`);
  await rosa.type('Correo Electrónico', owner.email);
  await rosa.type('Contraseña', owner.password);
  await rosa.press('Iniciar Sesión');
  // The first screen has loaded, so that later errors are those of the next one.
  await rosa.see('Cajas abiertas');
  for (const screen of ['Productos', 'Clientes', 'Categorías', 'Ubicaciones']) {
    network.cut(true);
    await rosa.press(screen);
    await rosa.see('Ocurrió un error inesperado');
    network.cut(false);
    await rosa.press('Intentar de nuevo');
    await rosa.see(`Gestión de ${screen}`);
  }
});
