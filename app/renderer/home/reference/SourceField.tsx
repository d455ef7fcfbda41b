/*
 * Takes in the reference video as a pasted or typed link, a chosen file or a fresh recording.
 * Files and recordings go to followFile; a link goes to fetchLink. The link, its progress and its
 * error live in the setup store. While a source is being changed the old one is kept, and Escape
 * or “Keep this one” goes back to it. LinkHint tells under the field which sites work, as long as
 * there is no progress or error to tell.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import { useState } from 'react';
import { useAccount } from '../../account/accountStore.ts';
import { CameraTake, takeKinds } from '../../chat/questions/CameraTake.tsx';
import { track } from '../../frame/reports.ts';
import { useExamples } from './examples.ts';
import { clearLink, fetchLink } from './linkFetch.ts';
import { linkSource, linkSources } from './linkSources.data.ts';
import { PickedMedia } from './PickedMedia.tsx';
import { referenceTypes, setupActions, useSetup } from './setupStore.ts';

/**
 * One file at most, yet followFile takes a list, which is why a recording is wrapped in an array
 * below.
 */
const choose = () => void chooseFiles({ accept: referenceTypes, multiple: false }).then(setupActions.followFile);

/** Where a video comes from that the film shall follow: a link, a file, or one of those beside the sheet. */
export function SourceField() {
  const { changing, fetching, link, linkError, missing, source } = useSetup();
  // Links are fetched by the maker's services.
  const takesLinks = useAccount(({ account }) => account !== null);
  const hasExamples = useExamples().length > 0;
  // A failed link comes before the note that a source is missing, and it alone gets the colour of
  // failure.
  const error = linkError ?? missing.get('source');
  const others = hasExamples ? 'Or take one from the right.' : 'Or choose a file.';
  const [isFilming, setFilming] = useState(false);
  // Stands in one of two places: at the end of the empty link field, or beside the plain sentence
  // when links are not taken. It rests while a link is being fetched.
  const chooseFile = (
    <span className="flex items-center gap-1">
      <IconButton
        {...takeKinds.video.mark}
        size="tool"
        label="Record a video"
        disabled={fetching !== null}
        onClick={() => setFilming(true)}
      >
        <Icon name="camera" size={15} />
      </IconButton>
      <Button kind="line" size="tool" onClick={choose} disabled={fetching !== null}>
        Choose a file
      </Button>
    </span>
  );
  // The recorder takes the place of the whole field until it ends.
  if (isFilming)
    return (
      <CameraTake
        kind="video"
        onEnd={(file) => {
          // Closes the recorder whether or not there is a file. Without one the field simply comes
          // back, and nothing is reported or followed.
          setFilming(false);
          if (!file) return;
          track('reference_video_camera_video_recorded');
          void setupActions.followFile([file]);
        }}
      />
    );
  return (
    <div
      data-reference-source
      className="flex flex-none flex-col gap-1.5"
      onKeyDown={(event) => {
        // Escape goes back to the old reference only when one is being changed and the field is
        // empty. It is stopped here so that nothing further out acts on the same key.
        if (event.key !== 'Escape' || !changing || link) return;
        event.stopPropagation();
        setupActions.keepThisOne();
      }}
    >
      {takesLinks ? (
        <Field
          size="home"
          aria-label="Link of the video"
          placeholder="Paste a link"
          autoComplete="off"
          spellCheck={false}
          icon={<Icon name="link" size={15} />}
          value={link}
          readOnly={fetching !== null}
          data-takes-escape={link ? '' : undefined}
          onChange={({ currentTarget: { value } }) => useSetup.setState({ link: value, linkError: null })}
          onPaste={({ clipboardData }) => {
            // Nobody pastes a link to write on.
            const text = clipboardData.getData('text').trim();
            // The paste event comes before the text is in the field, so the fetch waits for the
            // next task, after onChange has stored the link. Only a paste into an empty field that
            // is one web address without spaces starts it; a sentence with a link in it is just
            // text.
            if (!link && /^https?:\/\/\S+$/.test(text)) setTimeout(() => void fetchLink(text));
          }}
          onKeyDown={(event) => {
            // Enter fetches, and Escape clears while there is text. Other keys return before
            // preventDefault, or nobody could type. Escape in an empty field returns too, and so
            // rises to the handler of the wrapper.
            if (event.key === 'Enter') void fetchLink(link);
            else if (event.key !== 'Escape' || !link) return;
            else clearLink();
            event.preventDefault();
            event.stopPropagation();
          }}
          suffix={
            link ? (
              <IconButton size="tool" label={fetching === null ? 'Clear the link' : 'Stop'} onClick={clearLink}>
                <Icon name="close" size={13} />
              </IconButton>
            ) : (
              chooseFile
            )
          }
        />
      ) : (
        <p className="flex items-center justify-between gap-3 text-read text-ink-2">
          Choose a video that yours shall be like.
          {chooseFile}
        </p>
      )}
      {fetching !== null ? (
        <p role="status" className="figures flex items-center gap-2 px-0.5 text-read text-ink-2">
          <LiveDiamond />
          {fetching}
        </p>
      ) : error ? (
        <p role="alert" className={`px-0.5 text-read ${linkError ? 'text-failed' : 'text-waiting'}`}>
          {error}
        </p>
      ) : (
        takesLinks && <LinkHint link={link} otherwise={others} />
      )}
      {changing && source && (
        <Button
          kind="plain"
          size="tool"
          className="h-auto! self-start rounded-control! py-1! pl-1!"
          onClick={setupActions.keepThisOne}
        >
          <PickedMedia />
          Keep this one
        </Button>
      )}
    </div>
  );
}

/** What works here, and of the site that the person is at, which of its posts. */
function LinkHint({ link, otherwise }: { link: string; otherwise: string }) {
  const [pointedAt, setPointedAt] = useState<string>();
  // A half-typed link often does not parse, so it is tested before linkSource gets it.
  const typed = URL.canParse(link) ? linkSource(link).source?.id : undefined;
  // The sign under the pointer or the focus wins over the site of the typed link. With neither, no
  // sign is lit and the general words are shown. Once a typed link names a site, the other signs
  // fold away and leave the tab order.
  const lit = linkSources.find(({ id }) => id === (pointedAt ?? typed));
  return (
    <div className="flex items-center gap-3 px-0.5 text-read text-ink-3">
      <span className="flex flex-none">
        {linkSources.map(({ icon: Sign, id, name, takes }) => (
          <Tooltip
            key={id}
            label={
              <>
                <b>{name}</b> {takes ?? 'Links aren’t supported'}
              </>
            }
          >
            <span
              role="img"
              tabIndex={typed && typed !== id ? -1 : 0}
              aria-label={name}
              onPointerEnter={() => setPointedAt(id)}
              onPointerLeave={() => setPointedAt(undefined)}
              onFocus={() => setPointedAt(id)}
              onBlur={() => setPointedAt(undefined)}
              // The site that a typed link leads to slides to the front.
              data-away={typed && typed !== id ? '' : undefined}
              className={`mr-1.5 w-[15px] rounded-clip transition-[color,opacity,width,margin,scale,translate] duration-(--time-move) hover:-translate-y-0.5 data-away:pointer-events-none data-away:mr-0 data-away:w-0 data-away:scale-75 data-away:opacity-0 motion-reduce:translate-none! ${lit?.id === id ? 'text-ink' : 'hover:text-ink-2'}`}
            >
              <Sign size={15} stroke={1.75} />
            </span>
          </Tooltip>
        ))}
      </span>
      <p aria-live="polite" className="min-w-0 flex-1">
        {lit?.hint ?? otherwise}
      </p>
    </div>
  );
}
