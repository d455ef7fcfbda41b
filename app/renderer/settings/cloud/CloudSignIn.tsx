/*
 * Invites a signed-out person to sign in, below a faded row of pictures from the catalog. The
 * pictures are decoration: the tiles stand there before the catalog answers, and a catalog that
 * fails is only noted. A sign-in that fails is told to the person, and the next press clears that
 * message before trying again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import type { CatalogItem } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import { useEffect, useState } from 'react';
import { signInNow } from '../../account/signInFor.ts';
import { noteError } from '../../frame/reports.ts';
import { catalogStillAddress } from '../../player/catalogAddress.ts';

/**
 * Both the cut of the catalog and the number of tiles, so the row keeps its width with fewer
 * pictures.
 */
const SHOWN = 4;

/** In the place of what is in the cloud, for whoever is signed out. */
export function CloudSignIn() {
  const [hasFailed, setFailed] = useState(false);
  const [pieces, setPieces] = useState<CatalogItem[]>([]);
  useEffect(() => {
    let isHere = true;
    desktop.catalog.list().then(
      (items) => isHere && setPieces(items.filter(({ still, type }) => still && type === 'block').slice(0, SHOWN)),
      (failure: unknown) => noteError(failure, 'cloud'),
    );
    return () => void (isHere = false);
  }, []);
  async function signIn() {
    setFailed(false);
    await signInNow().catch(() => setFailed(true));
  }
  return (
    <div data-cloud-signed-out className="grid gap-4">
      <div aria-hidden className="grid grid-cols-4 gap-3 opacity-45 grayscale">
        {Array.from({ length: SHOWN }, (_, place) => {
          // With two pieces found, places 2 and 3 fall back to an empty object, and their tiles
          // get no source.
          const { name, still } = pieces[place] ?? {};
          return <PictureTile key={place} src={name && still && catalogStillAddress(name, still)} />;
        })}
      </div>
      <div className="flex items-center gap-6">
        <div className="flex-1">
          <h2 className="cut-wide text-title">Sign in to share, sync and render online</h2>
          {hasFailed && (
            <p role="alert" className="text-read text-failed">
              Couldn’t open sign-in. Try again.
            </p>
          )}
        </div>
        <Button kind="solid" size="home" onClick={() => void signIn()}>
          Sign in
        </Button>
      </div>
    </div>
  );
}
