import { QueryClientProvider } from '@tanstack/react-query';
import { createRoot } from 'react-dom/client';
import '@fontsource-variable/inter/opsz.css';
import { ToastViewport } from '../../Notifications.tsx';
import { queryClient } from '../../queryClient.ts';
import { openTexts } from '../../texts/useTexts.ts';
import '../tokens.css';
import '../ground.css';
import '../controls.css';
import { Buttons, Choosing, Fields, FieldTables, Signs } from './Controls.tsx';
import { Lists } from './Lists.tsx';
import './showcase.css';
import { Windows } from './Windows.tsx';

/** Every control in every state, at /ui of the development server. The built client does not hold it. */
function Showcase() {
  return (
    <main className="showcase">
      <h1 className="title">Controles</h1>
      <Buttons />
      <Fields />
      <FieldTables />
      <Choosing />
      <Signs />
      <Windows />
      <Lists />
      <ToastViewport />
    </main>
  );
}

await openTexts('shop');
const root = document.querySelector('#root');
if (root) {
  createRoot(root).render(
    <QueryClientProvider client={queryClient}>
      <Showcase />
    </QueryClientProvider>,
  );
}
