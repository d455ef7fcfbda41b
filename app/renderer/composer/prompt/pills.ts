/*
 * Lays a widget over each readable token in the text, while the document itself keeps the tokens.
 * On a change, drawPills reads the whole text again: each token becomes a reference, then a face,
 * and the files are numbered together before the widgets are made. Taking out a pill is therefore
 * an ordinary deletion of text, after which the others are numbered anew. The link chips share
 * pillLook and part.
 */
import { Facet, StateField, type EditorState, type Extension } from '@codemirror/state';
import { Decoration, EditorView, WidgetType, type DecorationSet } from '@codemirror/view';
import { everyToken, readPillToken } from '../references/promptReference.ts';
import { videoStill } from '../../media/playableVideo.ts';
import { applyContentCrop } from '../strip/contentCrop.ts';
import { pillFace, pillNumbers, type PillFace } from './pillFace.ts';
import { homePlace, type PromptPlace } from './promptPlace.ts';

interface PillSettings {
  place: PromptPlace;
  /** The pill whose tile is under the pointer. */
  hotKey: string | undefined;
}

export const pillSettings = Facet.define<PillSettings, PillSettings>({
  // The first value given wins; the others are ignored.
  combine: ([settings]) => settings ?? { place: homePlace, hotKey: undefined },
});

/** Tokens stand in the text as pills: the caret steps over them, and one press deletes the whole. */
export const pills: Extension = StateField.define<DecorationSet>({
  create: drawPills,
  // One edit can change the number of every later pill, so the whole set is made again. New
  // settings show when the state is reconfigured, or else at the next edit.
  update: (drawn, { docChanged, reconfigured, state }) => (docChanged || reconfigured ? drawPills(state) : drawn),
  provide: (field) => [
    EditorView.decorations.from(field),
    EditorView.atomicRanges.of(({ state }) => state.field(field)),
  ],
});

function drawPills(state: EditorState): DecorationSet {
  const { hotKey, place } = state.facet(pillSettings);
  const found = [...state.doc.toString().matchAll(everyToken)].flatMap(({ 0: token, index }) => {
    const reference = readPillToken(token);
    // A token that cannot be read gets no pill and stays visible as text.
    return reference ? [{ face: pillFace(reference, place), from: index, length: token.length }] : [];
  });
  const numbers = pillNumbers(found.map(({ face }) => face));
  // The matches come in the order of the text, which is the order that a range set needs, so
  // nothing is sorted.
  return Decoration.set(
    found.map(({ face, from, length }) => {
      const widget = new Pill({ ...face, length, number: numbers.get(face.key), hot: face.key === hotKey });
      return Decoration.replace({ widget }).range(from, from + length);
    }),
  );
}

/** The same in the editor and in a message that was sent. Its letters follow the size of the words around it. */
export const pillLook =
  'relative mx-px inline-flex max-w-[min(14em,100%)] items-baseline gap-[0.3em] rounded-[5px] bg-chosen px-[0.36em] align-baseline text-[0.94em] leading-[1.45] font-medium whitespace-nowrap';
export const pillPictureLook =
  '-ml-[0.14em] h-[0.95em] w-[1.45em] flex-none self-center rounded-[2.5px] bg-chosen object-cover';

export function part<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className: string, text = '') {
  return Object.assign(document.createElement(tag), { className, textContent: text });
}

type Drawn = PillFace & { length: number; number: number | undefined; hot: boolean };

class Pill extends WidgetType {
  readonly drawn: Drawn;

  constructor(drawn: Drawn) {
    super();
    this.drawn = drawn;
  }

  override eq({ drawn }: Pill) {
    // The faces are new objects on each drawing, so their contents are compared. Equal pills keep
    // their DOM and loaded pictures. The length has to be part of this, because the remove button
    // of a kept node still uses the length it was drawn with.
    return JSON.stringify(drawn) === JSON.stringify(this.drawn);
  }

  toDOM(view: EditorView) {
    const { dropdown, file, hot, key, lead, length, name, number, picture, pressable, swatch, title, tone } =
      this.drawn;
    const pill = part(
      'span',
      `${pillLook} group/pill transition-colors data-hot:bg-accent-soft data-[tone=coming]:text-ink-3 data-[tone=empty]:bg-waiting-soft data-[tone=empty]:text-waiting`,
    );
    pill.title = title;
    // Object.assign skips false and undefined, so an attribute that does not apply is not set at
    // all. The data-hot style asks only whether the attribute is there, hence the empty string.
    Object.assign(pill.dataset, { pillKey: key }, tone && { tone }, hot && { hot: '' }, file && { attachPath: key });
    if (pressable) {
      Object.assign(pill, { role: 'button', tabIndex: 0, ariaHasPopup: 'dialog' });
      pill.classList.add('cursor-pointer');
    }
    if (swatch) pill.append(swatchOf(swatch));
    else if (picture) pill.append(thumbnail(picture));
    else if (file?.kind === 'video' && file.src) pill.append(firstPicture(file.src));
    if (lead) pill.append(part('span', 'flex-none font-normal text-ink-2', lead));
    pill.append(part('span', 'truncate', name));
    if (dropdown) pill.append(part('i', 'mx-0.5 -mt-1 size-[5px] flex-none rotate-45 self-center border-r border-b'));
    // Only files have a number, so other pills end here, without a remove button.
    if (number === undefined) return pill;
    pill.append(
      part(
        'span',
        'figures min-w-[0.8em] text-center text-micro text-ink-2 group-hover/pill:invisible',
        String(number),
      ),
      removeButton(name, () => {
        // Asked at the press: text typed before the pill moves it while its node stays, and a
        // position kept from the drawing would be old.
        const from = view.posAtDOM(pill);
        // Takes along one space behind the token, such as insertTokens puts there: a token of 10
        // at 4 with a space after it is deleted from 4 to 15.
        const to = from + length + (view.state.sliceDoc(from + length, from + length + 1) === ' ' ? 1 : 0);
        view.dispatch({ changes: { from, to }, userEvent: 'delete' });
      }),
    );
    return pill;
  }

  /** A pill that opens something has its presses and keys for itself. */
  override ignoreEvent({ target, type }: Event) {
    // True keeps an event from the editor. The remove button needs this in a pill that cannot be
    // pressed too; drags and drops still reach the editor.
    const isOwn = this.drawn.pressable === true || target instanceof HTMLButtonElement;
    return isOwn && !type.startsWith('drag') && type !== 'drop';
  }
}

function thumbnail(src: string) {
  const picture = Object.assign(part('img', pillPictureLook), { alt: '', src, draggable: false });
  picture.addEventListener('error', () => picture.remove());
  void applyContentCrop(picture);
  return picture;
}

function swatchOf({ colour, letters }: NonNullable<PillFace['swatch']>) {
  // With a colour only the dot is shown, and the letters are not used.
  if (!colour) return part('b', 'flex-none font-title', letters);
  const dot = part('i', 'size-[0.7em] flex-none self-center rounded-full inset-ring inset-ring-line-strong');
  dot.style.backgroundColor = colour;
  return dot;
}

/** The app has small pictures only of what is in a project. */
function firstPicture(src: string) {
  const video = Object.assign(part('video', pillPictureLook), { muted: true, preload: 'metadata', ariaHidden: 'true' });
  video.addEventListener('error', () => video.remove());
  // The video has no src until this is answered. With a still it needs none; otherwise it loads
  // the file itself and shows the picture at half a second.
  void videoStill(src).then((still) => Object.assign(video, still ? { poster: still } : { src: `${src}#t=0.5` }));
  return video;
}

function removeButton(name: string, remove: () => void) {
  const button = part(
    'button',
    'absolute inset-y-0 right-0 w-[1.35em] text-ink-2 opacity-0 before:content-["×"] group-hover/pill:opacity-100 hover:text-ink',
  );
  // The Delete key does the same.
  Object.assign(button, { type: 'button', tabIndex: -1, ariaLabel: `Remove ${name}` });
  // Keeps the press from moving the focus out of the editor.
  button.addEventListener('mousedown', (event) => event.preventDefault());
  button.addEventListener('click', (event) => {
    // The button lies inside the pill, so its click would otherwise count as a press on the pill
    // too.
    event.stopPropagation();
    remove();
  });
  return button;
}
