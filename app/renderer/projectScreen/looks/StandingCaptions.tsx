/*
 * Offers a button that opens the look picker and turns the choice made there into a sentence in
 * the project's chat draft. The picker gets its looks and callbacks through the shared
 * `useLookPicker` state, and `use` runs when it reports a choice. Nothing is sent here: the person
 * edits the sentence and sends it.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { CaptionLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { withTokens } from '../../composer/references/promptReference.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { showChat } from '../../studio/layout/layout.ts';
import { useLookPicker } from './lookPicker.ts';
import { isOfWebsite, type LookChoice, pickedLook } from './pickedLook.ts';

/** What was chosen last, for the next film as well. */
let last: LookChoice | undefined;

interface StandingCaptionsProps {
  project: Folder;
  looks: readonly CaptionLook[];
  /** A website was read: its look has joined the others. */
  onFound: () => Promise<void>;
}

/** Captions that stand in the picture, partly behind who speaks. The agent makes them in the look that is picked here. */
export function StandingCaptions({ looks, onFound, project }: StandingCaptionsProps) {
  // Website looks are left out here and handed over separately as `found`.
  const [own, ...others] = looks.filter((look) => !isOfWebsite(look)).map(pickedLook);
  // With website looks alone there is no button; past this line the picker's `looks` hold at least
  // one entry.
  if (!own) return null;

  function use(choice: LookChoice) {
    last = choice;
    useLookPicker.setState({ asked: null });
    // A listed look carries font and colour in `look`, a custom choice directly.
    const { color, family } = choice.kind === 'look' ? choice.look : choice;
    const ask = `Make 3D captions: big words that stand in the picture, partly behind who speaks, in the font ${family} and the color ${color}.`;
    draftOf(project).setState(({ words }) => ({ words: withTokens(words, [ask]) }));
    noticeChannel('captions').showNotice('The look is in the chat. Edit the sentence and send.');
    showChat();
    // Waits a frame, so that the chat just asked for can be on the page before its composer takes
    // the focus.
    requestAnimationFrame(focusComposer);
  }

  return (
    <Button
      kind="line"
      size="tool"
      icon={<Icon name="layers" size={14} />}
      onClick={() =>
        useLookPicker.setState({
          asked: {
            looks: [own, ...others],
            found: looks.filter(isOfWebsite).map(pickedLook),
            onFound: () => void onFound(),
            first: last?.kind === 'look' ? last.look.id : undefined,
            held: last?.kind === 'custom' ? last : null,
            onUse: use,
          },
        })
      }
      className="mt-3 w-full"
    >
      3D captions…
    </Button>
  );
}
