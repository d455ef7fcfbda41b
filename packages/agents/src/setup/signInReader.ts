export interface SignInCode {
  code: string;
  /** Where the browser asks for it. */
  url: string;
}

const address = /https:\/\/[^\s'"<>\p{Cc}]+/u;
/** As GitHub's and other makers' "ABCD-1234"; never a part of an address. */
const deviceCode = /(?<![\w/=&?-])[A-Z\d]{4,5}-[A-Z\d]{4,5}(?![\w-])/;

/** Finds in a sign-in program's output what the person needs: the page, and the code that it asks for. */
export function createSignInReader() {
  let [link, code] = [later<string | null>(), later<SignInCode | null>()];
  let paste: string | undefined;
  let page: 'opened' | 'open-failed' | undefined;
  let url: string | undefined;
  let word: string | undefined;
  return {
    line(text: string) {
      const found = address.exec(text)?.[0].replace(/[.,)]+$/, '');
      if (found) link.settle((url ??= found));
      word ??= deviceCode.exec(text.replace(address, ''))?.[0];
      if (word && url) code.settle({ code: word, url });
    },
    end() {
      link.settle(null);
      code.settle(null);
    },
    /** The program is started anew: what it has shown counts no more. */
    begin() {
      if (url) [link, code] = [later(), later()];
      url = word = undefined;
    },
    link: () => link.promise,
    code: () => code.promise,
    notePaste: (text: string) =>
      void (paste = address.test(text) ? 'page' : text.includes('#') ? 'code-state' : 'code-only'),
    noteOpened: (isOpen: boolean) => void (page = isOpen ? 'opened' : 'open-failed'),
    /** How far the person got. */
    trail: () => ({ reached: paste ? 'pasted' : (page ?? (url ? 'link' : 'none')), ...(paste && { paste }) }),
    /** A code from the browser carries the mark of the sign-in it was made for. */
    isEarlier(pasted: string): boolean {
      const [, mark] = pasted.split('#');
      const own = url && new URL(url).searchParams.get('state');
      return Boolean(mark && own && mark !== own);
    },
  };
}

function later<Value>() {
  let settle!: (value: Value) => void;
  const promise = new Promise<Value>((done) => (settle = done));
  return { promise, settle };
}
