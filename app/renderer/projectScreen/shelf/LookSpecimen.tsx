import type { CaptionLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import { useEffect, useState } from 'react';
import { noteError } from '../../frame/reports.ts';

const words = ['a', 'light', 'on'];
/** By family, for the whole page; settles with nothing where the font cannot be had. */
const faces = new Map<string, Promise<string | undefined>>();

function loadFace(family: string): Promise<string | undefined> {
  const known = faces.get(family);
  if (known) return known;
  const name = `caption-${family.toLowerCase().replaceAll(/[^a-z\d]+/g, '-')}`;
  const loading = desktop.fonts.preview(family, words.join(' ')).then(
    async (source) => {
      if (!source) return undefined;
      document.fonts.add(await new FontFace(name, `url("${source}")`).load());
      return name;
    },
    (failure: unknown) => {
      faces.delete(family); // the connection may be back when it is next shown
      noteError(failure, 'captionSpecimen');
      return undefined;
    },
  );
  faces.set(family, loading);
  return loading;
}

/** How captions look for which nobody has drawn a picture: those of a website. */
export function LookSpecimen({ own }: Pick<CaptionLook, 'own'>) {
  const [face, setFace] = useState<string>();
  useEffect(() => {
    let isGone = false;
    void loadFace(own.font).then((name) => isGone || setFace(name));
    return () => {
      isGone = true;
    };
  }, [own.font]);
  return (
    <span className="absolute inset-x-0 bottom-1.5 flex justify-center" aria-hidden>
      <span
        className="rounded-[5px] bg-scrim-film px-1.5 py-0.5 text-[11px] leading-tight font-semibold whitespace-pre"
        style={{ fontFamily: `${face ?? 'system-ui'}, system-ui`, color: own.text }}
      >
        a <span style={{ color: own.highlight }}>light</span> on
      </span>
    </span>
  );
}
