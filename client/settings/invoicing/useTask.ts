import { useMutation } from '@tanstack/react-query';
import { toastService } from '../../shell/notifications.ts';

const TITLE = 'DIAN';

export const announce = (text: string) => toastService.success(TITLE, text);

/** Something that the server does. It says how it went, and its failure stays in sight until the next one begins. */
export const useTask = <Values = void>(
  showError: (message: string | undefined) => void,
  deed: (values: Values) => Promise<string | undefined>,
) =>
  useMutation({
    mutationFn: deed,
    onMutate: () => showError(undefined),
    onSuccess: done => {
      if (done) announce(done);
    },
    onError: ({ message }) => {
      showError(message);
      toastService.error(TITLE, message);
    },
  });
