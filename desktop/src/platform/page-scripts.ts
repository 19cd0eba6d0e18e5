/** The scripts that run in every document of the window before its own ones. */
import { randomBytes } from 'node:crypto';
import { Script } from 'node:vm';
import { drawMenus } from './page-menu';
import { watchPage } from './page-watch';

/** Names of this run alone: of the way out of the page, of the way in, and of the watchers' way out. */
const secret = randomBytes(8).toString('hex');
export const PAGE_BINDING = `kavuSend${secret}`;
export const PAGE_RECEIVER = `kavuReceive${secret}`;
export const WATCH_BINDING = `kavuTell${secret}`;
export const WATCH_WORLD = 'kavu';

/** Begins what the lines around the bridge script send; a message of the bridge itself begins with a brace. */
export const NOTICE = 'notice:';
/**
 * The pieces of a long message to the page begin with its lane, whose pieces come in order, and one of these signs; a whole
 * message begins with a brace.
 */
export const MORE = '+';
export const LAST = '=';
export const LANES = { usual: 'u', pictures: 'p' } as const;
export type Lane = (typeof LANES)[keyof typeof LANES];
export type BridgeFault = { kind: 'bridge-fault'; name: string; message: string; stack: string };
export type OpenRequest = { kind: 'open'; url: string };

/**
 * Runs the bridge script in the main document, with the transport as a variable that only that script sees. The
 * raw binding is taken off the global object first, in every frame, so that no script of a page ever finds it.
 */
export function bridgePrelude(bridgeScript: string, platform: string): string {
  const fault = syntaxFault(bridgeScript);
  return `(() => {
  const binding = globalThis.${PAGE_BINDING};
  delete globalThis.${PAGE_BINDING};
  if (!binding || window !== window.top) return;
  const notify = (notice) => binding('${NOTICE}' + JSON.stringify(notice));
  window.open = (url) => {
    notify({ kind: 'open', url: new URL(url, document.baseURI).href });
    return null;
  };
  const begun = {};
  const whole = (text) => {
    const lane = text[0];
    if (lane === '{') return [text];
    begun[lane] = (begun[lane] ?? '') + text.slice(2);
    if (text[1] === '${MORE}') return [];
    const message = begun[lane];
    delete begun[lane];
    return [message];
  };
  const kavuTransport = {
    platform: ${JSON.stringify(platform)},
    send: (text) => binding(text),
    receive: (take) =>
      Object.defineProperty(globalThis, '${PAGE_RECEIVER}', { value: (batch) => take(batch.split('\\n').flatMap(whole)) }),
  };
  try {
    ${fault ? `throw new SyntaxError(${JSON.stringify(fault)});` : bridgeScript}
  } catch (error) {
    const { name, message, stack } = error;
    notify({ kind: 'bridge-fault', name, message, stack });
  }
})()`;
}

/** A script that cannot be read would take the lines around it down as well, the one that hides the binding too. */
function syntaxFault(script: string): string | null {
  try {
    new Script(`{${script}\n}`);
    return null;
  } catch (error) {
    return error instanceof Error ? error.message : String(error);
  }
}

export const watchScript = `(() => {
  if (window !== window.top) return;
  const send = (message) => globalThis.${WATCH_BINDING}(JSON.stringify(message));
  (${watchPage})(send);
  (${drawMenus})(send);
})()`;
