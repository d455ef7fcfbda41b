/*
 * Turns what a browser reports about a film into a list of findings. `runFilm` owns the list and
 * hands `note` to `goThrough`, which listens to the browser's events, loads the page, seeks
 * through it and then runs the checks for jumps, words, sounds and letters. The event handlers
 * share `time`, the moment being shown, so that a failure can be tied to it. Finding a script's
 * place takes a while, so those searches are gathered in `placing` and awaited before the walk
 * ends.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { openPage } from '@vantora/browser/page.ts';
import type { LintFinding } from '@vantora/core/lint/finding.ts';
import { type FilmSession, type SessionRequest, withFilm } from '../render/filmSession.ts';
import { ownWays } from '../page/answers.ts';
import type { ToldWays } from '../page/hearOwnWays.ts';
import { whileAlive } from '../render/framePage.ts';
import { checkJumps } from './checkJumps.ts';
import { checkWords } from './checkWords.ts';
import { readFacts } from './readFacts.ts';
import { createScriptPlaces } from './scriptPlaces.ts';

/**
 * Counts the steps between stops, so a film is looked at in 13 places, both ends included.
 */
const moments = 12;
const longestMs = 30_000;

/** `time`: the second of the film at which it showed. */
export type RunFinding = LintFinding & { time?: number };

/** What only a browser can tell: loads the film, goes through it, and lists what went wrong meanwhile. */
export async function runFilm(request: SessionRequest): Promise<RunFinding[]> {
  const found = new Map<string, RunFinding>();
  // The message is the key: a script that fails alike at every stop is listed once, with the
  // finding that came first.
  const note = (finding: RunFinding) => {
    if (!found.has(finding.message)) found.set(finding.message, finding);
  };
  // Warnings from opening the film become findings too, in place of going to the caller's own
  // `warn`.
  const told: SessionRequest = {
    ...request,
    warn: (message) => note({ code: 'film_note', severity: 'warning', message, fixHint: '' }),
  };
  await withFilm(told, (session) => goThrough(session, request, note)).catch((failure: Error) => {
    // A run that was called off throws here, so it is not listed as a browser failure. After any
    // other failure the findings gathered so far are kept.
    request.signal.throwIfAborted();
    const isLate = failure.name === 'TimeLimit';
    note({
      code: isLate ? 'check_deadline' : 'check_browser_failure',
      severity: 'error',
      message: isLate
        ? `The browser's time ran out: the film was not ready after ${longestMs / 1000} s.`
        : failure.message,
      fixHint: isLate ? 'Look for a script that never ends, or waits for something that never comes.' : 'Check again.',
    });
  });
  return [...found.values()];
}

async function goThrough(
  { browser, film }: FilmSession,
  { composition = FILM_PAGE, folder }: SessionRequest,
  note: (finding: RunFinding) => void,
) {
  const page = await openPage(browser, { ...film.size, staysIn: film.server.address, timeoutMs: longestMs });
  const base = new URL('.', film.addresses.shown).href;
  // Keeps the first line, which drops a stack trace, and cuts the server's address, so that a file
  // is named as in the project: "a.png" and not its whole URL.
  const short = (text: string) => text.replaceAll(base, '').split('\n')[0]!;
  let time: number | undefined;
  const thrown = (words: string, place?: string, at = time) =>
    note({
      code: 'page_error',
      severity: 'error',
      message: `A script failed${place ? ` (${place})` : ''}: ${short(words)}`,
      fixHint: 'Mend the script.',
      time: at,
    });
  const nothingMoves = (target: string) =>
    note({
      code: 'target_missing',
      severity: 'warning',
      message: `The animation moves ${target}, which is not in the page.`,
      fixHint: 'Name an element that is there, or take the line out.',
    });
  const lost = (code: string, message: string, at = time, severity: LintFinding['severity'] = 'error') =>
    note({ code, severity, message, fixHint: 'Put the file there, or name one that exists.', time: at });

  const { addresses, shownPage: played } = film;
  // The debugger is turned on only when a failed script without an address needs its text, as the
  // browser gives out sources only while it is on.
  const textOf = async (scriptId: string) => {
    // A `debugger` line of the film would halt it from here on.
    await Promise.all([
      page.session.send('Debugger.enable'),
      page.session.send('Debugger.setSkipAllPauses', { skip: true }),
    ]);
    return (await page.session.send('Debugger.getScriptSource', { scriptId })).scriptSource;
  };
  const placeOf = createScriptPlaces({ folder, composition, played, textOf, address: addresses.shown });
  const placing: Promise<void>[] = [];
  page.session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
    const [at, { exception, text }] = [time, exceptionDetails];
    const tell = (place?: string) => thrown(exception?.description ?? text, place, at);
    // If the search for the place fails, the failure is still told, only without a place.
    placing.push(placeOf(exceptionDetails).then(tell, () => tell()));
  });
  page.session.on('Runtime.consoleAPICalled', ({ type, args }) => {
    // GSAP warns of a missing target on the console and goes on. From "GSAP target .card not
    // found" this takes ".card".
    const gone = type === 'warning' && /^GSAP target (.+) not found/.exec(String(args[0]?.value))?.[1];
    if (gone) nothingMoves(gone);
    if (type === 'error') thrown(args.map(({ description, value }) => description ?? String(value)).join(' '));
  });
  // The log entry of a failed load does not say who asked for it. The request's id, kept here when
  // it is sent, links the two; an entry without an id counts as an error.
  const askedByScripts = new Set<string>();
  page.session.on('Network.requestWillBeSent', ({ requestId, type }) => {
    if (type === 'Fetch' || type === 'XHR') askedByScripts.add(requestId);
  });
  page.session.on('Log.entryAdded', ({ entry: { source, level, url = '', networkRequestId = '' } }) => {
    if (source !== 'network' || level !== 'error' || url.endsWith('/favicon.ico')) return;
    // Libraries also ask for what they can do without, such as their own messages in another language.
    const severity = askedByScripts.has(networkRequestId) ? 'warning' : 'error';
    lost('load_failed', `${short(url)} did not load.`, time, severity);
  });
  // The listeners above are attached before these are enabled, and the page is opened only
  // afterwards, so that failures during loading are heard as well.
  await Promise.all([
    page.session.send('Runtime.enable'),
    page.session.send('Log.enable'),
    page.session.send('Network.enable'),
  ]);
  await whileAlive(
    page,
    page.go(film.addresses.shown).then(() => page.run('__vnaCapture.ready()')),
  );

  const { seconds, lostFonts, addsSound } = await whileAlive(page, readFacts(page));
  for (const family of lostFonts) lost('font_failed', `The font ${family} did not load.`, undefined);
  // Written this way round, the test also catches a length that is not a number. Dividing such a
  // film into steps would make no sense, so the walk ends here, after the pending places are told.
  if (!(seconds > 0)) {
    await Promise.all(placing);
    return note({
      code: 'no_length',
      severity: 'error',
      message: 'The film has no length.',
      fixHint: 'Give its root a data-duration.',
    });
  }
  for (let step = 0; step <= moments; step += 1) {
    // A film of 3 s is stopped at 0, 0.25, 0.5 and so on to 3; one of 10 s has its second stop at
    // 0.83. `time` is set before the seek, so that what fails during it carries this moment.
    time = Number(((seconds * step) / moments).toFixed(2));
    // `reportError` hands a failed seek to the page as an uncaught error, which the listener above
    // notes, and the walk goes on to the next stop.
    await whileAlive(page, page.run(`__vnaCapture.seek(${time}).catch(reportError)`));
  }
  const jumped = await whileAlive(page, checkJumps(page, seconds));
  if (jumped !== undefined)
    note({
      code: 'jump_differs',
      severity: 'warning',
      message: 'The film looks otherwise here when it is played than when it is jumped to, as stills and previews do.',
      fixHint:
        "A script builds on what it drew before. Let it draw each picture anew from the timeline's values, in the timeline's own onUpdate.",
      time: Number(jumped.toFixed(2)),
    });
  for (const fault of await whileAlive(page, checkWords(page, film.size))) note({ ...fault, severity: 'warning' });
  // What is heard from here on belongs to no moment of the film.
  time = undefined;
  for (const finding of findingsOf(await whileAlive(page, page.ask(ownWays, '__vnaCapture.ownWays()')), addsSound))
    note({ ...finding, severity: 'warning' });
  await Promise.all(placing);
}

function* findingsOf(
  { makesSound, lostLetters }: ToldWays,
  addsSound: boolean,
): Generator<Pick<RunFinding, 'code' | 'message' | 'fixHint'>> {
  if (makesSound || addsSound)
    yield {
      code: 'sound_by_script',
      message: 'A script makes a sound. The video has only the sounds that are written in its pages.',
      fixHint: 'Write the sound to a file, and put it into the page as an <audio> element with its time.',
    };
  // At most twelve letters are named, to keep the sentence short.
  if (lostLetters.length > 0)
    yield {
      code: 'letters_missing',
      message: `No font here has the letters ${lostLetters.slice(0, 12).join(' ')}, so the film shows boxes in their place.`,
      fixHint: 'Put a font that has them into the project with an @font-face rule, or write it another way.',
    };
}
