import type { AnswerForm } from '@vantora/studio-contracts/answerForm.ts';

import type { Browser } from './startBrowser.ts';
import type { Session } from './client.ts';

export interface PageOptions {
  /** Logical pixels. */
  width: number;
  height: number;
  /** Device pixels of a logical one. */
  scale?: number;
  /** Pictures keep what the page leaves empty. Not with JPEG. */
  transparent?: boolean;
  /** Cookies and storage apart: from `Target.createBrowserContext`. */
  contextId?: string;
  /** The only addresses, by their beginning, that it may go to: a film could leave for any program of this computer. */
  staysIn?: string;
  /** For each load and each call. */
  timeoutMs?: number;
}
type PictureType = 'png' | 'jpeg' | 'webp';

/** A page has answered what no script of the app's answers. */
export class WrongAnswer extends Error {
  override name = 'WrongAnswer';
}

export interface Page {
  readonly session: Session;
  readonly targetId: string;
  /** Settles when the page has loaded. */
  go(url: string): Promise<void>;
  /** Runs a script; a promise is awaited, and what is thrown is thrown here. Its value may be anything: see `ask`. */
  run(script: string, options?: { timeoutMs?: number }): Promise<unknown>;
  /**
   * The value of an expression, in the form that is expected. A page's own scripts can replace whatever it is asked with,
   * so an answer counts as little as a request from the network: this is the only way to one.
   */
  ask<Answer>(form: AnswerForm<Answer>, script: string, options?: { timeoutMs?: number }): Promise<Answer>;
  capture(options?: {
    type?: PictureType;
    quality?: number;
    clip?: { left: number; top: number; width: number; height: number };
  }): Promise<Buffer>;
  /** Pictures as the page changes, at most one in work. Answers the way out. */
  watch(
    options: { type?: 'png' | 'jpeg'; width: number; height: number },
    hear: (picture: Buffer) => void,
  ): Promise<() => void>;
  resize(size: { width: number; height: number }): Promise<void>;
  close(): Promise<void>;
}

/** For browsers without windows: there every page counts as visible and runs at full speed. */
export async function openPage({ client }: Browser, options: PageOptions): Promise<Page> {
  const { width, height, scale = 1, transparent, contextId, staysIn, timeoutMs = 20_000 } = options;
  const { targetId } = await client.send('Target.createTarget', {
    url: 'about:blank',
    width,
    height,
    newWindow: true,
    browserContextId: contextId,
  });
  const { sessionId } = await client.send('Target.attachToTarget', { targetId, flatten: true });
  const session = client.session(sessionId);
  const resize = async (size: { width: number; height: number }) => {
    await session.send('Emulation.setDeviceMetricsOverride', { ...size, deviceScaleFactor: scale, mobile: false });
  };
  // Nobody is there to answer, and the page would stand still until somebody did.
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    session.send('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' }).catch(() => {});
  });
  await Promise.all([
    staysIn !== undefined && keepIn(session, staysIn),
    session.send('Page.enable'),
    session.send('Inspector.enable'),
    resize({ width, height }),
    transparent && session.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } }),
  ]);

  return {
    session,
    targetId,
    resize,
    run: (script, limits) => evaluate(session, script, { timeoutMs, ...limits }),
    ask: async (form, script, limits) => checked(form, await evaluate(session, script, { timeoutMs, ...limits })),
    async go(url) {
      const loaded = nextEvent(session, 'Page.loadEventFired');
      const arrived = session.send('Page.navigate', { url }).then(async ({ errorText }) => {
        if (errorText) throw new Error(`The page ${url} did not load: ${errorText}`);
        await loaded;
      });
      await within(arrived, timeoutMs, `The page ${url} did not load`);
    },
    async capture({ type = 'png', quality, clip } = {}) {
      const area = clip && { x: clip.left, y: clip.top, width: clip.width, height: clip.height, scale: 1 };
      const taken = session.send('Page.captureScreenshot', {
        format: type,
        quality,
        clip: area,
        captureBeyondViewport: false,
      });
      return Buffer.from((await within(taken, timeoutMs, 'The page gave no picture')).data, 'base64');
    },
    async watch({ type = 'jpeg', width: maxWidth, height: maxHeight }, hear) {
      const off = session.on('Page.screencastFrame', ({ data, sessionId: frame }) => {
        hear(Buffer.from(data, 'base64'));
        session.send('Page.screencastFrameAck', { sessionId: frame }).catch(() => {});
      });
      await session.send('Page.startScreencast', { format: type, maxWidth, maxHeight });
      return () => {
        off();
        session.send('Page.stopScreencast').catch(() => {});
      };
    },
    async close() {
      await client.send('Target.closeTarget', { targetId }).catch(() => {}); // gone already
    },
  };
}

async function keepIn(session: Session, place: string) {
  session.on('Fetch.requestPaused', ({ requestId, request: { url } }) => {
    const answer = url.startsWith(place)
      ? session.send('Fetch.continueRequest', { requestId })
      : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    answer.catch(() => {}); // the page is gone
  });
  await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Request' }] });
}

interface EvaluateOptions {
  timeoutMs: number;
  /** Counts as done by the person. */
  pressed?: boolean;
  contextId?: number;
}

/** A page that hangs is stopped at the time limit, so that it answers the next call. */
export async function evaluate<Answer>(
  session: Session,
  script: string,
  { timeoutMs, pressed, contextId }: EvaluateOptions,
): Promise<Answer> {
  const answer = session.send('Runtime.evaluate', {
    expression: script,
    awaitPromise: true,
    returnByValue: true,
    userGesture: pressed,
    contextId,
  });
  const { result, exceptionDetails } = await within(answer, timeoutMs, 'The page did not answer').catch((failure) => {
    if (failure instanceof TimeLimit) session.send('Runtime.terminateExecution').catch(() => {});
    throw failure;
  });
  if (exceptionDetails)
    throw new Error(
      exceptionDetails.exception?.description ?? String(exceptionDetails.exception?.value ?? exceptionDetails.text),
    );
  return result.value as Answer;
}

function checked<Answer>(form: AnswerForm<Answer>, answer: unknown): Answer {
  try {
    return form.parse(answer);
  } catch (cause) {
    throw new WrongAnswer('The page answered something else than it was asked.', { cause });
  }
}

class TimeLimit extends Error {
  override name = 'TimeLimit';
}

export async function within<Value>(work: Promise<Value>, timeoutMs: number, what: string): Promise<Value> {
  let timer: NodeJS.Timeout | undefined;
  const limit = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(new TimeLimit(`${what} within ${timeoutMs / 1000} s.`)), timeoutMs);
  });
  try {
    return await Promise.race([work, limit]);
  } finally {
    clearTimeout(timer);
  }
}

function nextEvent(session: Session, name: 'Page.loadEventFired') {
  return new Promise<void>((done) => {
    const off = session.on(name, () => {
      off();
      done();
    });
  });
}
