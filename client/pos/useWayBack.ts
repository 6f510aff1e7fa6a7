import { useNavigate } from 'react-router';
import { stepsToLastScreen } from '../shell/ui/wayBack.ts';

/** Leaves the counter for the screen before it. What the window showed before the system is no such screen. */
export function useWayBack() {
  const navigate = useNavigate();
  return () => {
    const steps = stepsToLastScreen();
    return steps > 0 ? navigate(-steps) : navigate('/pos-terminals');
  };
}
