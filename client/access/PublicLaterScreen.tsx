/*
 * Shows LaterScreen in the Door layout used before sign-in, with a link to the start page as its
 * action.
 */
import { Link } from 'react-router';
import { LaterScreen } from '../shell/LaterScreen.tsx';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Door } from './Door.tsx';

export default function PublicLaterScreen() {
  const { t } = useTexts();
  return (
    <Door>
      <LaterScreen
        action={
          <Link className="button" to="/">
            {t('startUp.goHome')}
          </Link>
        }
      />
    </Door>
  );
}
