import { useNavigate } from 'react-router';

/** Leaves the counter. One in a window of its own has nothing to go back to. */
export function useWayBack() {
  const navigate = useNavigate();
  return () => (window.history.length > 1 ? navigate(-1) : navigate('/pos-terminals'));
}
