/*
 * Builds the HTML of the sign-in: a choice of accounts, and a page with a single message. Both
 * hand their title and body to `page`, which adds the frame and the styles.
 */
import { html } from 'hono/html';
import type { Account } from './accounts.ts';

/**
 * `body` must come from `html` and not be a plain string, since the template escapes strings and
 * would show their tags as text.
 */
const page = (title: string, body: ReturnType<typeof html>) =>
  html`<!doctype html>
    <html lang="en">
      <meta charset="utf-8" />
      <title>${title}</title>
      <style>
        body {
          font:
            15px/1.5 system-ui,
            sans-serif;
          max-width: 340px;
          margin: 18vh auto;
          color: #201e1b;
          background: #f2f0ed;
        }
        h1 {
          font-size: 20px;
          font-weight: 620;
        }
        button {
          display: block;
          width: 100%;
          margin: 8px 0;
          padding: 10px 14px;
          font: inherit;
          text-align: left;
          border: 1px solid #d9d5cf;
          border-radius: 10px;
          background: #fff;
        }
        small {
          display: block;
          color: #6d675f;
        }
      </style>
      ${body}
    </html>`;

/**
 * Each button submits the form to `action` with `account` set to that person's id. "Not now" sends
 * the field empty, so the receiver can tell a refusal from a choice.
 */
export function accountPage(people: Account[], action: string) {
  return page(
    'Sign in to Vantora',
    html`<h1>Sign in to Vantora</h1>
      <form method="post" action="${action}">
        ${people.map(
          ({ id, name, email }) => html`<button name="account" value="${id}">${name}<small>${email}</small></button>`,
        )}
        <button name="account" value="">Not now</button>
      </form>`,
  );
}

export function messagePage(message: string) {
  return page('Vantora', html`<h1>${message}</h1>`);
}
