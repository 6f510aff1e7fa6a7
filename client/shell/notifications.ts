import { createStore } from './createStore.ts';

interface Toast {
  id: number;
  title: string;
  description?: string | undefined;
  variant: 'default' | 'destructive';
}

const DISPLAY_MS = 5000;
const toasts = createStore<readonly Toast[]>([]);
let lastId = 0;

function show(variant: Toast['variant'], title: string, description?: string) {
  lastId += 1;
  const id = lastId;
  // Replaces a notification with the same text.
  const others = toasts.get().filter(toast => !description || toast.description !== description);
  toasts.set([...others, { id, title, description, variant }]);
  setTimeout(() => dismiss(id), DISPLAY_MS);
}

const dismiss = (id: number) => toasts.set(toasts.get().filter(toast => toast.id !== id));

/** Notifications about the result of a user's action. */
export const toastService = {
  success: (title: string, description?: string) => show('default', title, description),
  error: (title: string, description?: string) => show('destructive', title, description),
  dismiss,
  useToasts: toasts.use,
};
