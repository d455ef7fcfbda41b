/*
 * Lays out small status marks in one section: badges, progress in several shapes, share toggles
 * and panels, play and volume icons, the icon set and a loader. Nearly everything gets constant
 * props, so each mark holds the state it is meant to show. The share toggles are mapped from a
 * table of faces and the icon strip from the keys of the icon data, so those two grow with their
 * data. One play flag is the only state, and it drives both the icon and the word on its button.
 */
import { useState } from 'react';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { VolumeIcon } from '@vantora/kit/icons/VolumeIcon.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { icons, type IconName } from '@vantora/kit/icons/icons.data.ts';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { KeyCaps } from '@vantora/kit/marks/KeyCaps.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { Loader } from '@vantora/kit/marks/Loader.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { ProgressCircle } from '@vantora/kit/marks/ProgressCircle.tsx';
import { ProgressRing } from '@vantora/kit/marks/ProgressRing.tsx';
import { SmallSpinner } from '@vantora/kit/marks/SmallSpinner.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import { SharePanel, SharePicture, ShareSign } from '@vantora/kit/share/SharePanel.tsx';
import { ShareToggle } from '@vantora/kit/share/ShareToggle.tsx';
import type { ShareFace } from '@vantora/kit/share/shareFace.ts';
import { pictures } from './samplePictures.ts';
import { Section } from './Specimens.tsx';

/**
 * One entry for each toggle in the row, drawn in this order. The name doubles as the React key, so
 * it must be unique. The type annotation checks every literal against ShareFace and keeps tones
 * from widening to plain strings. A mark is given either by place ("at") or by icon, the ring also
 * carries a fraction, and the badge may be left out, as four of the six entries do.
 */
const faces: ShareFace[] = [
  { name: 'Share', tone: 'plain', label: 'Share', mark: { at: 'link' } },
  {
    name: 'Up',
    tone: 'plain',
    label: 'Uploading',
    mark: { at: 'ring', fraction: 0.6 },
    badge: { at: 'grey', text: '4' },
  },
  { name: 'New', tone: 'plain', label: 'Changes', mark: { icon: 'cloudDown' }, badge: { at: 'person', initial: 'I' } },
  { name: 'Both', tone: 'amber', label: 'Choose', mark: { icon: 'cloudAlert' } },
  { name: 'Failed', tone: 'danger', label: 'Not synced', mark: { icon: 'warn' } },
  { name: 'Offline', tone: 'muted', label: 'Offline', mark: { icon: 'cloudOff' } },
];

/**
 * Progress values are fractions of one, not percentages: 0.64 stands for 64 %. One ProgressCircle
 * is given a fraction and the next is not, so that both ways of calling it are on view.
 */
export function MarkSpecimens() {
  // Read by the icon and the label in the same render, so the two cannot disagree. The label names
  // what a press will do: it says Pause while the flag is true and Play while it is false.
  const [playing, setPlaying] = useState(false);
  // Object.keys is typed as string[], so the cast is what lets each key be passed as an icon name.
  // It holds as long as IconName covers the keys of icons. Each icon's wrapper has the name as its
  // title, which browsers show on hover. The volume icons cover full, 0.3, and muted with the
  // volume still at 1, since muting is a separate prop and does not lower the number.
  return (
    <Section title="Badges and progress" words="A word first. Colour only when it asks for something.">
      <div className="flex flex-wrap items-center gap-3">
        <Badge>12 s</Badge>
        <Badge tone="live">Editing</Badge>
        <Badge tone="waiting">Asks you</Badge>
        <Badge tone="failed">Failed</Badge>
        <Count>38</Count>
        <span className="flex items-center gap-2 text-ink-3">
          <LiveDiamond />
          Updating the timeline…
        </span>
        <ProgressRing fraction={0.64} />
        <ProgressCircle size={16} fraction={0.64} />
        <ProgressCircle size={16} />
        <SmallSpinner />
        <Spinner />
        <TimeChip seconds={4.1} onSeek={() => {}} />
        <ProgressBar label="Export" fraction={0.42} className="w-[90px]" />
        <KeyCaps combo="mod+k" />
      </div>
      <div className="mt-3 flex flex-wrap items-center gap-2">
        {faces.map((face) => (
          <ShareToggle key={face.name} face={face} open={false} named />
        ))}
        <SharePanel
          trigger={<Button kind="line">Share panel</Button>}
          picture={<SharePicture src={pictures.dawn} />}
          title="Share “First boat to Holm”"
          detail="On your review page · 2 h ago"
        >
          <Button kind="go" className="w-full">
            Copy link
          </Button>
        </SharePanel>
        <SharePanel
          trigger={<Button kind="line">Sync panel</Button>}
          picture={
            <ShareSign tone="failed">
              <Icon name="warn" size={18} />
            </ShareSign>
          }
          title="Sync didn’t finish"
          detail="Your work is safe on this Mac"
        >
          <Button kind="solid">Try again</Button>
        </SharePanel>
      </div>
      <div className="mt-3 flex flex-wrap items-center gap-3">
        <Button kind="line" icon={<PlayPauseIcon playing={playing} />} onClick={() => setPlaying(!playing)}>
          {playing ? 'Pause' : 'Play'}
        </Button>
        <VolumeIcon muted={false} volume={1} />
        <VolumeIcon muted={false} volume={0.3} />
        <VolumeIcon muted volume={1} />
        <span className="flex flex-1 flex-wrap gap-2 text-ink-2">
          {(Object.keys(icons) as IconName[]).map((name) => (
            <span key={name} title={name}>
              <Icon name={name} />
            </span>
          ))}
        </span>
      </div>
      <Loader title="Opening First boat" detail="Reading 9 scenes" mono="index.html" progress={0.456} />
    </Section>
  );
}
