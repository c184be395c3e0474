/*
 * Fills the plain detail page with invented text and, where possible, with artwork of a film from
 * the library. The film's only use is its poster and backdrop; the favourite button flips local
 * state and the other buttons raise a toast.
 */
import { useState } from 'react';
import { useImageServer } from '@/accounts/session';
import { PlainDetail } from '@/details/plainDetail';
import { resolveImage } from '@/ui/imageRules';
import { toast } from '@/ui/toast';
import { useSome } from './rows';

const press = () => toast('Pressed');

/** A film of another provider, dressed in a picture of the server's. */
export function PlainPage() {
  const server = useImageServer();
  // The third film of the list; undefined while loading or when there are fewer than three.
  const item = useSome('Movie').items?.[2];
  const [isFavourite, setFavourite] = useState(false);
  // Only a remote image has a uri to hand on. Without a film, or with any other kind of result,
  // this gives null and the page has to do without the picture.
  const picture = (variant: 'poster' | 'backdrop') => {
    const found = item && resolveImage(item, variant, { width: 1280, height: 720 }, server);
    return found?.kind === 'remote' ? found.uri : null;
  };
  // The second action names an icon that doesn't exist, to show what an unknown icon name looks
  // like on this page.
  return (
    <PlainDetail
      kind="film"
      id="sample"
      title="A film that no server holds"
      poster={picture('poster')}
      backdrop={picture('backdrop')}
      lines={['2024', 'Drama', '1 h 52 min', '★ 7.1']}
      overview="Two lighthouse keepers agree on nothing but the time at which the lamp is lit. When a ship answers with a lamp of its own, one of them has to row out, and the other has to stay awake. By the third night neither of them is sure who went."
      credits={['Director: Oona Hartikka', 'Cast: Marisol Quintavel, Tove Askeland, Nikolai Abramtsev']}
      primary={{ label: 'Resume 12:40', progress: 0.3, onPress: press }}
      actions={[
        { icon: 'heart', label: 'Favourite', active: isFavourite, onPress: () => setFavourite(!isFavourite) },
        { icon: 'no-such-icon', label: 'Extension', onPress: press },
      ]}
    />
  );
}
