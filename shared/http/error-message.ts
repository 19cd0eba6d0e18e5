/** The readable message in a failed reply of the service, whichever of its shapes it takes. */

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

export function backendErrorMessage(value: unknown): string | undefined {
  if (typeof value === 'string') {
    const text = value.trim();
    if (!text) return undefined;
    const parsed = parseJson(text);
    return isRecord(parsed) || Array.isArray(parsed) ? backendErrorMessage(parsed) : text;
  }
  if (Array.isArray(value)) return value.map(entryText).filter(Boolean).join('; ') || undefined;
  if (!isRecord(value)) return undefined;
  return (
    backendErrorMessage(value.detail) ||
    trimmed(value.message) ||
    trimmed(value.error) ||
    trimmed(value.summary) ||
    undefined
  );
}

/** One entry of a validation error: the place of the fault and what is wrong there. */
function entryText(entry: unknown): string {
  if (!isRecord(entry)) return trimmed(entry);
  if (typeof entry.msg !== 'string') return '';
  const place = Array.isArray(entry.loc) ? entry.loc.join('.') : '';
  return [place, entry.msg].filter(Boolean).join(': ');
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** The message of a failed reply; the fallback for an empty body and for a web page that some proxy sent. */
export async function responseErrorMessage(response: Response, fallback: string): Promise<string> {
  const text = await response.text().catch(() => '');
  const isPage =
    response.headers.get('content-type')?.toLowerCase().includes('text/html') ||
    /^\s*<(!doctype html|html)/i.test(text);
  return (!isPage && backendErrorMessage(text)) || fallback;
}
