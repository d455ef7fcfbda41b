import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { useEffect, useMemo, useRef, useState, type DragEvent, type MouseEvent, type ReactNode } from 'react';
import { useAccount } from '../../account/accountStore.ts';
import { showFile } from '../showFile.ts';
import { useFlagAnswer } from '../../frame/flags.ts';
import { chatHost } from '../../frame/hosts/hosts.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { track } from '../../frame/reports.ts';
import { engineInUse, useAgentChoice } from '../agents/agentChoice.ts';
import { attachFiles } from '../draft/attachFiles.ts';
import { takeDroppedFiles } from '../draft/droppedFiles.ts';
import { copyEnded, copiesIn, updateCopies } from '../draft/fileCopies.ts';
import { useIdeaPreview } from '../ideas/useIdeaPreview.tsx';
import type { Scope } from '../mentions/mentionModel.ts';
import { MentionMenu } from '../mentions/MentionMenu.tsx';
import { AbilityMenu, type MessageTools } from '../menus/AbilityMenu.tsx';
import type { CaretMenuParts, KeyHandler } from '../menus/CaretMenu.tsx';
import { SlashMenu } from '../menus/SlashMenu.tsx';
import type { SlashCommand } from '../menus/slashRows.ts';
import { typedQuery, type TypedQuery } from '../menus/typedQuery.ts';
import type { DictationProps } from '../../frame/hosts/hosts.ts';
import { neighbour, useChosenKit } from '../neighbours.ts';
import { heldVideo, recipeDropNote } from '../nudges/recipeAsk.ts';
import { pillKeyOf, referencesIn, withoutMarks, withoutPill, writePillToken } from '../references/promptReference.ts';
import { splitAbilities, toolStack } from '../references/wordsAndTools.ts';
import { isRemix } from '../slots/remixClosing.ts';
import { RemixTools, type RemixMenu } from '../slots/RemixTools.tsx';
import { referenceSlot } from '../slots/slotWords.ts';
import { useSlots } from '../slots/useSlots.tsx';
import { AttachmentStrip, stripItems } from '../strip/AttachmentStrip.tsx';
import { AbilityChips } from '../tools/AbilityChips.tsx';
import { agentCan, composerTools, heldIds } from '../tools/composerTools.ts';
import { pickTool } from '../tools/pickTool.ts';
import { startReferenceVideo } from '../tools/referenceVideoStart.ts';
import type { PromptLink } from './linkChips.ts';
import { LinkMenu } from './LinkMenu.tsx';
import { ideaOf, pillFace } from './pillFace.ts';
import { openClip } from './PillViewer.tsx';
import { PromptBox, type Caret, type PromptBoxProps, type PromptHandle } from './PromptBox.tsx';
import { carriesReference, droppedTokens } from './promptDrops.ts';
import type { TakesFiles } from './promptPlace.ts';

interface PromptOptions extends Pick<
  PromptBoxProps,
  'value' | 'onChange' | 'place' | 'label' | 'placeholder' | 'typesPlaceholder' | 'locked' | 'autoFocus'
> {
  /** Home's sheet is tall: its menus hang at the line that is being written, not above the whole. A comment has no brand. */
  surface: DictationProps['surface'];
  /** An earlier request is written anew: the foot keeps its tools, and nothing else. */
  editing?: boolean;
  /** Has the keys that no menu has taken. */
  onKeyDown: KeyHandler;
  commands?: readonly SlashCommand[];
  /** Stand in the foot, behind the button that adds things. */
  chips?: ReactNode;
  /** Where files go that are not meant for the words: a panel around them collects recordings, say. */
  files?: { take: (files: File[]) => void; choose: () => void } | undefined;
}

/** Inside of a composer. */
const TAKES_PRESSES =
  'button, a, input, textarea, select, video, audio, [role=button], [role=option], [draggable=true], [contenteditable=true]';

const busyNote = 'Nothing can be added to this message just now. Drop it again in a moment.';

/** A menu that is open. Opened by the button, it holds only as long as the words stay as they were. */
type Asked = TypedQuery & { button?: { text: string; scope: Scope } };

/**
 * Everything that a composer is made of, wired to one message: the words, their menus, the strip of their files, the
 * chips of their tools. The caller lays the pieces out inside one element that takes `frame`.
 */
export function usePrompt({
  chips,
  commands = [],
  editing,
  files: elsewhere,
  onKeyDown,
  surface,
  ...field
}: PromptOptions) {
  const { locked, onChange, place, value } = field;
  const project = place.project?.path ?? null;
  const size = surface === 'home' ? 'home' : 'chat';
  const { tokens, words } = splitAbilities(value);
  const [box, setBox] = useState<PromptHandle | null>(null);
  const frame = useRef<HTMLDivElement>(null);
  const caret = useRef<Caret>({ text: words, from: words.length, to: words.length, focused: false });
  const keys = useRef<KeyHandler>(null);
  /** Where the sign stands whose menu the person has closed. */
  const closedAt = useRef<number>(undefined);
  const [asked, setAsked] = useState<Asked>();
  const [link, setLink] = useState<{ link: PromptLink; pasted: boolean }>();
  const [remixMenu, setRemixMenu] = useState<RemixMenu>();
  const [hotKey, setHotKey] = useState<string>();
  const [dropping, setDropping] = useState(false);
  const slots = useSlots(words, box, place);
  const ideas = referencesIn(words).flatMap((reference) => ideaOf(reference) ?? []);
  const preview = useIdeaPreview(ideas);
  const engine = useAgentChoice((choice) => engineInUse(choice, project));
  const kit = useChosenKit(project);
  // They fetch what is behind a link.
  const hasServices = useAccount(({ account }) => account !== null);
  useFlagAnswer();
  useArrivingFiles(value, onChange);

  function follow(now: Caret) {
    if (now.text !== caret.current.text) setLink(undefined);
    caret.current = now;
    const typed = typedQuery(now);
    if (typed?.from !== closedAt.current) closedAt.current = undefined;
    setAsked((before) => {
      if (!now.focused) return undefined;
      if (before?.button?.text === now.text && before.to === now.to) return before;
      return closedAt.current === undefined ? typed : undefined;
    });
  }
  function close() {
    closedAt.current = typedQuery(caret.current)?.from;
    setAsked(undefined);
  }
  function openMention(scope: Scope = 'all') {
    box?.focus();
    const { text, to } = caret.current;
    setAsked({ trigger: '@', query: '', from: to, to, button: { text, scope } });
  }

  async function choosePictures(takes: TakesFiles) {
    const chosen = await chooseFiles({ accept: 'image/*' });
    box?.insertTokens(attachFiles(place.project, takes(chosen)));
  }

  const stack = toolStack(tokens, (next) => box?.setStack(next));
  const tools: MessageTools = {
    all: composerTools(agentCan(engine)),
    added: [...heldIds(tokens), ...(kit ? ['brand-kit'] : [])],
    pick(tool, source, typed) {
      let next = tokens;
      if (tool.app && typed) box?.replaceRange(typed, '');
      const showVoices = () => openMention('voices');
      pickTool(tool, source, { stack: toolStack(tokens, (changed) => (next = changed)), project, showVoices });
      if (!tool.app) box?.setStack(next, typed);
      const isFollowing = tool.id === 'omni-reference' && next.length > tokens.length;
      const namesVideo = isRemix(words) || heldVideo(words) !== undefined || /https?:/.test(words);
      if (isFollowing && !namesVideo && surface === 'chat') box?.insertTokens([writePillToken(referenceSlot)]);
      box?.focus();
    },
  };

  function pressPill(key: string) {
    const references = referencesIn(words);
    const pressed = references.find((reference) => pillKeyOf(reference) === key);
    if (!pressed) return;
    track(`pill_pressed:${pressed.t}`);
    const { file, name, picture } = pillFace(pressed, place);
    if (ideas.some((idea) => idea.key === key)) preview.open(key);
    else if (pressed.t === 'slot') slots.open(pressed, true);
    else if (pressed.t === 'brand' && pressed.brand) neighbour('brandKits')?.show(pressed.brand);
    else if (file?.kind === 'video' && file.src)
      openClip({ key, name, clip: file.src, still: picture, details: clockDuration(file.seconds) ?? '' });
    else if (project !== null && file?.path) void showFile(project, { path: file.path, label: name });
  }

  function follows(url: string) {
    setLink(undefined);
    void startReferenceVideo({ link: url, idea: words.replace(url, '').trim() }, 'home_paste');
  }

  function press(event: KeyboardEvent) {
    if (keys.current?.(event)) return true;
    if (event.key === '@' && !editing && isRemix(words)) setRemixMenu('mention');
    else if (event.key === 'Escape' && link) setLink(undefined);
    else return onKeyDown(event);
    return true;
  }

  const at = useMemo(
    (): CaretMenuParts['at'] =>
      size === 'home' && box
        ? { anchor: { getBoundingClientRect: () => box.lineBox() }, side: 'bottom' }
        : { anchor: frame, side: 'top' },
    [box, size],
  );
  const parts = asked && box && !locked ? { box, place, typed: asked, at, keys, onClose: close } : undefined;
  const trigger = asked?.trigger;
  const files = stripItems(words, place);
  // The column around it says why a recipe takes none.
  const takes = (data: DataTransfer) => carriesReference(data) && !(surface === 'chat' && recipeDropNote(project!));
  function allowDrop(event: DragEvent) {
    if (locked || !takes(event.dataTransfer)) return;
    event.preventDefault();
    event.stopPropagation();
    event.dataTransfer.dropEffect = 'copy';
    setDropping(true);
  }

  return {
    box,
    words,
    stack,
    tools,
    menuOpen: parts !== undefined,
    focus: () => box?.focus(),
    /** Opens the first slot that must be filled before the words can go. Answers whether there is one. */
    asksForPick: slots.askForMissing,
    pickForSlot: slots.pick,
    addFiles: () => void chooseFiles().then((chosen) => box?.insertTokens(attachFiles(place.project, chosen))),
    /** For the element around all pieces, which must be positioned. */
    frame: {
      ref: frame,
      // A drop right after the hand has crossed onto a pill is judged by the entering alone.
      onDragEnter: allowDrop,
      onDragOver: allowDrop,
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        if (!currentTarget.contains(relatedTarget as Node | null)) setDropping(false);
      },
      /** The whole box takes the caret. What is drawn from it elsewhere, such as a menu, is not in it. */
      onMouseDown(event: MouseEvent) {
        const pressed = event.target as HTMLElement;
        if (event.button !== 0 || !frame.current?.contains(pressed) || pressed.closest(TAKES_PRESSES)) return;
        event.preventDefault();
        box?.focusAt({ x: event.clientX, y: event.clientY });
      },
      // A drag may end without a word; the pointer moves only once it is over.
      onPointerMove: () => setDropping(false),
      onDropCapture(event: DragEvent) {
        setDropping(false);
        if (locked || !slots.takeDrop(event.dataTransfer, event.target)) return;
        event.preventDefault();
        event.stopPropagation();
      },
      onDrop(event: DragEvent) {
        if (!takes(event.dataTransfer)) return;
        event.preventDefault();
        event.stopPropagation();
        if (locked) return noticeChannel('agent').showNotice(busyNote);
        if (elsewhere && event.dataTransfer.files.length > 0) takeDroppedFiles(event.dataTransfer, elsewhere.take);
        else
          void droppedTokens(event.dataTransfer, place.project, place.takes).then((tokens) =>
            box?.insertTokens(tokens),
          );
      },
    },
    editor: (
      <>
        <PromptBox
          {...field}
          ref={setBox}
          hotKey={hotKey}
          onKeyDown={press}
          onCaret={follow}
          onPill={pressPill}
          onLink={(found, pasted) => setLink({ link: found, pasted })}
        />
        {trigger === '@' && parts && (
          <MentionMenu
            key={`${asked?.from}:${asked?.button?.scope}`}
            parts={parts}
            words={words}
            tools={tools}
            firstScope={asked?.button?.scope ?? 'all'}
          />
        )}
        {trigger === '#' && parts && <AbilityMenu parts={parts} tools={tools} />}
        {trigger === '/' && parts && <SlashMenu parts={parts} commands={commands} engine={engine?.id ?? ''} />}
        {link && box && (
          <LinkMenu
            key={link.link.url}
            {...link}
            box={box}
            onFollow={surface === 'home' && hasServices ? follows : undefined}
            onClose={() => setLink(undefined)}
          />
        )}
        {slots.field}
        {preview.layer}
      </>
    ),
    /** What the words lack; for a line of its own below them. */
    notice: slots.notice && (
      <p role="status" data-prompt-notice className="flex-none px-1.5 pb-1.5 text-read text-waiting">
        {slots.notice}
      </p>
    ),
    dropHint: dropping && (
      <span
        data-prompt-drop-hint
        className={`pointer-events-none absolute inset-0 flex items-end justify-center border-[1.5px] border-dashed border-accent-ink pb-2.5 text-tool font-strong text-accent-ink ${surface === 'chat' ? 'rounded-[12px]' : 'rounded-[inherit]'}`}
      >
        <span className="rounded-pill bg-field px-2.5 py-0.5">Add to prompt</span>
      </span>
    ),
    strip: files.length > 0 && (
      <AttachmentStrip
        key="files"
        items={files}
        place={place}
        size={size}
        onHot={setHotKey}
        onOpen={pressPill}
        onAdd={() => openMention()}
        onRemove={(key) => {
          box?.rewrite((now) => withoutPill(now, key));
          box?.focus();
        }}
      />
    ),
    /** The start of the foot; it takes the room that the caller's buttons leave. */
    foot: (
      <>
        {editing ? null : box && isRemix(words) ? (
          <RemixTools box={box} slots={slots} open={remixMenu} onOpen={setRemixMenu} />
        ) : (
          <IconButton
            {...(place.takes
              ? { label: 'Add a picture' }
              : {
                  label: 'Add media, files or projects',
                  shortcut: '@',
                  'aria-haspopup': 'listbox',
                  'aria-expanded': asked?.trigger === '@',
                })}
            disabled={locked}
            // The words keep the focus, and with it their menu, which this press closes.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => {
              if (place.takes) void choosePictures(place.takes);
              else if (asked?.trigger === '@') close();
              else if (elsewhere) elsewhere.choose();
              else openMention();
            }}
          >
            <Icon name="plus" size={size === 'home' ? 18 : 17} />
          </IconButton>
        )}
        {chips}
        {box ? (
          <AbilityChips
            box={box}
            stack={stack}
            kit={editing || surface === 'comment' ? null : kit}
            onKit={() => void neighbour('brandKits')?.choose(project)}
          />
        ) : (
          <span className="flex-1" />
        )}
      </>
    ),
    /** For the end of the foot. */
    dictation: !editing && 'DictationControl' in chatHost && (
      <chatHost.DictationControl
        surface={surface}
        disabled={locked === true}
        insert={(said) => box?.insertTokens([withoutMarks(said)])}
      />
    ),
  };
}

export type Prompt = ReturnType<typeof usePrompt>;

/** A file that has arrived in the project takes the place of its stand-in. */
function useArrivingFiles(value: string, onChange: (value: string) => void) {
  const now = useRef({ value, onChange });
  useEffect(() => {
    now.current = { value, onChange };
  });
  const coming = copiesIn(value).join();
  useEffect(() => {
    let isOver = false;
    const update = () => {
      const next = updateCopies(now.current.value);
      if (!isOver && next !== now.current.value) now.current.onChange(next);
    };
    if (coming) for (const copy of coming.split(',')) void copyEnded(copy).then(update);
    return () => {
      isOver = true;
    };
  }, [coming]);
}
