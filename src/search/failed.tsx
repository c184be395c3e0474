import { FocusCell, useFocusPlace } from '@/tvfocus/place';
import { ErrorState, type ErrorStateProps } from '@/ui/states';

const RETRY = ['retry'];

/** On a TV what comes after "Retry" takes the focus over from it. */
export function Failed(failure: ErrorStateProps) {
  const place = useFocusPlace(RETRY, String);
  return (
    <FocusCell place={place} id="retry" index={0}>
      <ErrorState {...failure} />
    </FocusCell>
  );
}
