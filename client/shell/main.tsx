import { createRoot } from 'react-dom/client';
import { ComingSoon } from './ComingSoon.tsx';
import { deployment } from './deployment.ts';
import './ui/tokens.css';
import './ui/ground.css';

// Whoever looks into the page can tell which build it is.
Object.assign(document.documentElement.dataset, deployment);

const root = document.querySelector('#root');
if (root) createRoot(root).render(<ComingSoon />);
