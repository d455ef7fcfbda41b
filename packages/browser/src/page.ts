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
  /** For each load and each call. */
  timeoutMs?: number;
}
type PictureType = 'png' | 'jpeg' | 'webp';

export interface Page {
  readonly session: Session;
  readonly targetId: string;
  /** Settles when the page has loaded. */
  go(url: string): Promise<void>;
  /** The value of an expression; a promise is awaited. What the script throws is thrown here. */
  run<Answer>(script: string, options?: { timeoutMs?: number }): Promise<Answer>;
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
  const { width, height, scale = 1, transparent, contextId, timeoutMs = 20_000 } = options;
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
