import { useNavigate } from 'react-router';
import { mayLeaveScreen, stepsToLastScreen } from '../shell/ui/dialogHistory.ts';

/** Returns to the previous screen, or to `home` if the window showed another site before. */
export function useWayBack(home = '/pos-terminals') {
  const navigate = useNavigate();
  return () => {
    const steps = stepsToLastScreen();
    if (steps > 0) return navigate(-steps);
    return mayLeaveScreen() && navigate(home);
  };
}
