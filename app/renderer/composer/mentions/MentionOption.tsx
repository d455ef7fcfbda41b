/*
 * Draws one entry of the mention menu, either as a line of a list or as a tile of a grid. Both
 * shapes pass the option's id, highlight and callbacks straight on to TypingOption and give the
 * row to the same picture code. That code chooses between a brand thumb, an avatar's face and
 * whatever rowLook finds for the row, ending at a plain icon when nothing can be shown. Entries
 * share no state with each other.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { MatchedText } from '@vantora/kit/marks/MatchedText.tsx';
import { TypingOption } from '@vantora/kit/popups/TypingOption.tsx';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type { ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { useState } from 'react';
import { HearVoice } from '../../making/HearVoice.tsx';
import { useFace } from '../../making/presenters/usePresenters.ts';
import { useSamplePlayer } from '../../making/useSamplePlayer.ts';
import { useVideoStill } from '../../media/playableVideo.ts';
import type { PromptPlace } from '../prompt/promptPlace.ts';
import { BrandThumb } from '../strip/BrandThumb.tsx';
import { rowLook, type MentionRow } from './mentionRows.ts';

interface MentionOptionProps {
  row: MentionRow;
  query: string;
  place: PromptPlace;
  id: string;
  highlighted: boolean;
  onHighlight: () => void;
  onPick: () => void;
}

export function MentionLine({ place, query, row, ...option }: MentionOptionProps) {
  // Rows are a union, and tool and action rows have no voice field, so its presence has to be
  // checked before it is read.
  const voice = 'voice' in row ? row.voice : undefined;
  const leadsToAll = row.kind === 'action' && row.action === 'projects';
  return (
    <TypingOption {...option} disabled={row.kind === 'tool' && row.tool.why !== undefined}>
      {voice ? (
        <VoiceSample voice={voice} />
      ) : (
        <RowPicture row={row} place={place} className="h-6 w-10 rounded-[3.5px]" />
      )}
      <span className="min-w-0 flex-1 truncate">
        <MatchedText text={row.name} query={query} />
        {leadsToAll && <span className="text-ink-3"> · names, last edited, search</span>}
      </span>
      {'example' in row && row.example && <Badge>Example</Badge>}
      <span className="flex max-w-[40%] overflow-hidden">
        <Count>{row.trailing}</Count>
      </span>
      {leadsToAll && <Icon name="chevronRight" size={12} className="flex-none text-ink-3" />}
    </TypingOption>
  );
}

/**
 * The trailing text becomes a badge only when it starts with digits and a colon: "1:05" is shown
 * over the picture, while a word such as "Picture" or a folder is left out.
 */
export function MentionTile({ place, query, row, ...option }: MentionOptionProps) {
  return (
    <TypingOption {...option} tile>
      <span className="relative block">
        <RowPicture row={row} place={place} className="aspect-video w-full rounded-[6px] bg-chosen" />
        {/^\d+:/.test(row.trailing) && (
          <Badge tone="picture" className="absolute right-1 bottom-1">
            {row.trailing}
          </Badge>
        )}
      </span>
      <span className="block truncate px-0.5 pt-0.5">
        <MatchedText text={row.name} query={query} />
      </span>
    </TypingOption>
  );
}

/** Heard without being picked. */
function VoiceSample({ voice }: { voice: Voice }) {
  const player = useSamplePlayer();
  // Stopping the click here keeps it from bubbling up to click handlers of the option around it,
  // so playing a sample does not count as choosing the row.
  return (
    <span className="grid w-10 flex-none place-items-center" onClick={(event) => event.stopPropagation()}>
      <HearVoice size="tool" voice={voice} player={player} />
    </span>
  );
}

interface RowPictureProps {
  row: MentionRow;
  place: PromptPlace;
  className: string;
}

function RowPicture(props: RowPictureProps) {
  const { row } = props;
  // The whole reference is kept because its id and look are spread into Face below.
  const avatar = 'reference' in row && row.reference.t === 'avatar' ? row.reference : undefined;
  // A brand reference that carries no brand data falls through to ThingPicture. This branch sets
  // its own sizes and ignores the className of the caller.
  if ('reference' in row && row.reference.t === 'brand' && row.reference.brand)
    return (
      <span className="grid w-10 flex-none place-items-center">
        <BrandThumb
          brand={row.reference.brand}
          className={row.reference.brand.section === 'colors' ? 'size-4 rounded-full' : 'size-6 text-micro'}
        />
      </span>
    );
  // The className stands after the spread, so the size asked for by the caller wins over a field
  // of the same name.
  return avatar ? <Face {...avatar} className={props.className} /> : <ThingPicture {...props} />;
}

function Face({ className, id, look }: ReferenceOf<'avatar'> & { className: string }) {
  // Without a look the second argument is undefined; while no face comes back, the person icon
  // fills the same space.
  const face = useFace(id, look?.id);
  const place = `flex-none bg-chosen ${className}`;
  return face ? (
    <img alt="" draggable={false} src={face} className={`block object-cover object-[50%_25%] ${place}`} />
  ) : (
    <span className={`grid place-items-center text-ink-3 ${place}`}>
      <Icon name="person" />
    </span>
  );
}

/**
 * Tries four things in order: the row's own picture, a still of its video, the video element
 * itself opened at half a second, and last the icon.
 */
function ThingPicture({ className, place, row }: RowPictureProps) {
  const { icon, picture: own, video } = rowLook(row, place);
  // Hooks must run on each render, so a row with its own picture passes undefined instead of
  // skipping the call.
  const still = useVideoStill(own ? undefined : video);
  const picture = own ?? still;
  // Holds the address that failed, not a plain flag: when the entry later gets another picture,
  // the two differ and the new one is tried.
  const [failed, setFailed] = useState<string>();
  // The app has small pictures only of what is in a project.
  if (!picture && video)
    return (
      <video
        muted
        preload="metadata"
        src={`${video}#t=0.5`}
        className={`block flex-none bg-chosen object-cover ${className}`}
      />
    );
  // A picture that failed to load ends here even for a video, because the branch above needs the
  // picture to be absent.
  if (!picture || picture === failed) {
    return (
      <span className={`grid flex-none place-items-center text-ink-2 ${className}`}>
        <Icon name={icon} />
      </span>
    );
  }
  return (
    <img
      alt=""
      loading="lazy"
      decoding="async"
      draggable={false}
      src={picture}
      onError={() => setFailed(picture)}
      className={`block flex-none bg-chosen object-cover ${className}`}
    />
  );
}
