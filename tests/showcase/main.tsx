import { QueryClientProvider } from '@tanstack/react-query';
import { createRoot } from 'react-dom/client';
import '@fontsource-variable/inter/opsz.css';
import '../../client/shell/ui/tokens.css';
import '../../client/shell/ui/ground.css';
import '../../client/shell/ui/text.css';
import '../../client/shell/ui/layout.css';
import '../../client/shell/ui/surfaces.css';
import '../../client/shell/ui/contrast.css';
import { queryClient } from '../../client/shell/queryClient.ts';
import { ToastViewport } from '../../client/shell/ToastViewport.tsx';
import { openTexts } from '../../client/shell/texts/useTexts.ts';
import { Buttons, Choosing, Fields, FieldTables, Signs } from './Controls.tsx';
import { Lists } from './Lists.tsx';
import './showcase.css';
import { Windows } from './Windows.tsx';

/** Shows every control in every state. The tests in `browser/ui.test.ts` build and open this page. */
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

await openTexts('signedIn');
const root = document.querySelector('#root');
if (root) {
  createRoot(root).render(
    <QueryClientProvider client={queryClient}>
      <Showcase />
    </QueryClientProvider>,
  );
}
