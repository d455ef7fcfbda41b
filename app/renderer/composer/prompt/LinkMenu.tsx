/*
 * Offers the actions for one link in the prompt: make a similar film, save the video, copy the
 * address, or turn the chip back into text. Saving, copying and showing as text finish in `end`,
 * which marks the link if needed, closes the menu and returns the focus to the box. A failed save
 * does not reach `end`, so the menu stays open with the reason in place of the address.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { copyText } from '../../frame/copyText.ts';
import { failureSentence } from '../../frame/reports.ts';
import { neighbour } from '../neighbours.ts';
import { bareAddress, type PromptLink } from './linkChips.ts';
import { PillPopover } from './PillPopover.tsx';
import type { PromptHandle } from './PromptBox.tsx';

/**
 * Without `onFollow` its button is not drawn. Pressing that button neither closes the menu nor
 * moves the focus, so both are left to the owner.
 */
interface LinkMenuProps {
  link: PromptLink;
  /** It has opened by itself: the person writes on. */
  pasted: boolean;
  box: PromptHandle;
  /** Begins a film that is like the video. */
  onFollow?: ((url: string) => void) | undefined;
  onClose: () => void;
}

/** What can be done with the address of a video among the words. */
export function LinkMenu({ box, link: { label, site, url }, onClose, onFollow, pasted }: LinkMenuProps) {
  const [saving, setSaving] = useState(false);
  const [refusal, setRefusal] = useState('');
  const videos = neighbour('linkedVideos');

  function end(as?: 'saved' | 'plain') {
    // Copying passes no `as`, so the chip stays as it was.
    if (as) box.markLink(url, as);
    onClose();
    box.focus();
  }

  async function save() {
    setSaving(true);
    try {
      // The `!` holds because the button that calls this is drawn only when `videos` exists.
      await videos!.save(url);
      end('saved');
    } catch (failure) {
      // An empty refusal means no failure: this one string switches the role, colour, icon and
      // text of the line above the buttons.
      setRefusal(failureSentence(failure));
    } finally {
      setSaving(false);
    }
  }

  return (
    <PillPopover box={box} mark="link-chip" value={url} label={label} takesFocus={!pasted} onClose={onClose}>
      <p role={refusal ? 'alert' : undefined} className={`flex gap-1.5 ${refusal ? 'text-failed' : 'text-ink-2'}`}>
        <Icon name={refusal ? 'warn' : site} size={14} className="mt-px flex-none" />
        <span className={refusal ? '' : 'truncate'}>{refusal || bareAddress(url)}</span>
      </p>
      <div className="mt-2 flex flex-wrap gap-1.5">
        {onFollow && (
          <Button size="tool" kind="solid" onClick={() => onFollow(url)}>
            Make one like it
          </Button>
        )}
        {videos && (
          <Button size="tool" kind="solid" busy={saving} onClick={() => void save()}>
            {saving ? 'Saving' : 'Save the video'}
          </Button>
        )}
        <Button size="tool" kind="line" onClick={() => void copyText(url).then(() => end())}>
          Copy link
        </Button>
        <Button size="tool" kind="line" onClick={() => end('plain')}>
          Show as text
        </Button>
      </div>
    </PillPopover>
  );
}
