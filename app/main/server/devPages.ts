/*
 * Passes a page request on to the Vite server and hands its answer back, with headers filtered
 * both ways and a 502 in place of a failed connection.
 */
import { request } from '@vantora/system/http/request.ts';

/**
 * These describe the bytes between this process and Vite; copied onto the new response they could
 * contradict its body.
 */
const ofThisHop = ['content-encoding', 'content-length', 'transfer-encoding', 'connection'];

/** The app's pages from a development server, which is told no key of this one. */
export async function fromVite(server: string, asked: Request): Promise<Response> {
  const { pathname, search } = new URL(asked.url);
  const headers = [...asked.headers].filter(([name]) => !/^(?:host|cookie|connection|x-vantora-.*)$/.test(name));
  try {
    const address = new URL(server).origin + pathname + search;
    // A redirect is not followed here but goes back to the browser.
    const answer = await request(address, { method: asked.method, headers, redirect: 'manual' });
    const kept = [...answer.headers].filter(([name]) => !ofThisHop.includes(name));
    return new Response(answer.body as ReadableStream | null, { status: answer.status, headers: kept });
  } catch (failure) {
    const why = (failure as Error).message;
    return new Response(`The Vite dev server at ${server} is not answering: ${why}`, { status: 502 });
  }
}
