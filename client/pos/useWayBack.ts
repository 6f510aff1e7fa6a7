import { useNavigate } from 'react-router';

/** Leaves the counter for the screen before it. What the window showed before the system is no such screen. */
export function useWayBack() {
  const navigate = useNavigate();
  // The router counts its screens there.
  return () => (window.history.state?.idx > 0 ? navigate(-1) : navigate('/pos-terminals'));
}
