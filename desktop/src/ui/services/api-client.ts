/**
 * Every request of the page to the service. In the desktop application the back end sends it, with the
 * user's token and the device's headers; without the bridge the page sends it itself.
 */
import { backendErrorMessage, NOT_THE_SERVICE } from '../../shared/api-errors';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type { ApiFetchRequest } from '../../shared/types';
import { useAuthStore } from '../store/useAuthStore';
import { decodeBase64 } from './base64';
import { desktopBridge, hasDesktopBridge } from './desktop-bridge';

export { backendErrorMessage, hasDesktopBridge };

export class ApiError extends Error {
  override readonly name = 'ApiError';
  constructor(
    message: string,
    readonly status: number,
    /** The `detail` of a JSON error body, or the whole body when it has none. */
    readonly detail?: unknown,
  ) {
    super(message);
  }
}

const abortError = () => new DOMException('The operation was aborted.', 'AbortError');

export const isNullBodyStatus = (status: number): boolean => status === 204 || status === 205 || status === 304;

export type ApiOptions = RequestInit & Pick<ApiFetchRequest, 'timeoutMs'>;

/** Answers for every status; fails only where there is no reply at all. */
export async function apiFetch(path: string, options: ApiOptions = {}): Promise<Response> {
  const bridge = desktopBridge();
  if (!bridge) return webFetch(path, options);

  const { signal, body, timeoutMs } = options;
  if (signal?.aborted) throw abortError();
  if (body != null && typeof body !== 'string') {
    throw new Error('apiFetch only supports string bodies. Use apiJson or a dedicated upload helper.');
  }
  const request = bridge.api.fetch({
    path,
    method: options.method ?? 'GET',
    headers: flatHeaders(options.headers),
    ...(typeof body === 'string' ? { body } : {}),
    ...(timeoutMs ? { timeoutMs } : {}),
  });
  const reply = await (signal ? unlessAborted(request, signal) : request);
  const { status, statusText, headers, bodyBase64 } = reply;
  const head = { status, statusText, headers };
  if (isNullBodyStatus(status)) return new Response(null, head);
  return bodyBase64 ? new Response(decodeBase64(bodyBase64), head) : new TextResponse(reply.body, head);
}

/** Such a text takes long enough to read that the page draws before and after. */
const LONG_TEXT = 2 ** 20;
const pause = () => new Promise((resolve) => setTimeout(resolve));

/** Its text is at hand. A usual response makes bytes of it and then a text again, for seconds where a file is large. */
class TextResponse extends Response {
  constructor(
    private readonly content: string,
    private readonly head: ResponseInit,
  ) {
    super(null, head);
  }

  override text = async () => this.content;
  override json = async () => {
    const isLong = this.content.length > LONG_TEXT;
    if (isLong) await pause();
    const value = JSON.parse(this.content);
    if (isLong) await pause();
    return value;
  };
  override blob = () => new Response(this.content, this.head).blob();
  override arrayBuffer = () => new Response(this.content).arrayBuffer();
}

const flatHeaders = (headers: HeadersInit = {}): Record<string, string> =>
  headers instanceof Headers || Array.isArray(headers)
    ? Object.fromEntries(headers as Iterable<[string, string]>)
    : { ...headers };

/** The bridge cannot take a request back; only the waiting ends. */
function unlessAborted<Reply>(request: Promise<Reply>, signal: AbortSignal): Promise<Reply> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(abortError());
    signal.addEventListener('abort', abort, { once: true });
    request.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}

async function webFetch(path: string, options: RequestInit): Promise<Response> {
  const authHeader = await useAuthStore.getState().getAuthHeader();
  const base = await resolveBackendUrl();
  return fetch(`${base}${path}`, { ...options, headers: { ...authHeader, ...flatHeaders(options.headers) } });
}

let backendUrl = '';

export async function resolveBackendUrl(): Promise<string> {
  const bridge = desktopBridge();
  backendUrl ||= bridge ? await bridge.getBackendUrl() : import.meta.env?.VITE_BACKEND_URL || 'http://localhost:8000';
  return backendUrl;
}

/** The options of a request that carries a JSON body. */
export const jsonRequest = (method: string, body: object) => ({
  method,
  headers: { 'Content-Type': 'application/json' },
  body: JSON.stringify(body),
});

/** The parsed reply (a text when it is no JSON, nothing when it is empty), or an `ApiError`. */
// biome-ignore lint/suspicious/noExplicitAny: the caller names the reply it relies on.
export async function apiJson<Reply = any>(path: string, options?: RequestInit): Promise<Reply> {
  const response = await apiFetch(path, options);
  if (!response.ok) throw await readApiError(response);
  if (response.status === 204) return undefined as Reply;
  const text = await response.text();
  if (!text) return undefined as Reply;
  const type = response.headers.get('content-type') ?? '';
  if (type.toLowerCase().includes('application/json')) return JSON.parse(text);
  if (looksLikeHtmlPage(text, type)) throw new ApiError(NOT_THE_SERVICE, response.status);
  return text as Reply;
}

/**
 * Sends a file through the desktop. A refusal comes as the whole body of the reply: the error says what the service
 * says in it, and nothing where that is the page of some proxy.
 */
export async function uploadThroughDesktop<Reply>(path: string, file: File, mimeType = file.type): Promise<Reply> {
  const data = await file.arrayBuffer();
  const request = { path, fieldName: 'file', fileName: file.name, mimeType, data };
  try {
    return (await desktopBridge()!.api.uploadFile(request)) as Reply;
  } catch (error) {
    const text = errorText(error, '');
    throw new Error(looksLikeHtmlPage(text, '') ? '' : backendErrorMessage(text), { cause: error });
  }
}

async function readApiError(response: Response): Promise<ApiError> {
  const { status } = response;
  try {
    const text = await response.text();
    const body = parseReported(text);
    const detail = (body as { detail?: unknown } | null | undefined)?.detail ?? body;
    return new ApiError(apiErrorText(text, status, response.headers.get('content-type') ?? ''), status, detail);
  } catch (error) {
    reportHandled(error);
    return new ApiError(statusFallbackMessage(status), status);
  }
}

export const statusFallbackMessage = (status: number): string =>
  status >= 500 ? 'Service temporarily unavailable. Please try again.' : `Request failed (${status})`;

/** What the user reads of a failed request: the service's own words wherever it has some. */
export function apiErrorText(bodyText: string, status: number, contentType: string): string {
  const text = bodyText.trim();
  const fallback = statusFallbackMessage(status);
  if (!text) return fallback;
  const message = backendErrorMessage(parseReported(text));
  if (message) return message;
  return looksLikeHtmlPage(bodyText, contentType) || status >= 500 ? fallback : text;
}

export function looksLikeHtmlPage(bodyText: string, contentType: string): boolean {
  if (contentType.toLowerCase().includes('text/html')) return true;
  const start = bodyText.trim().slice(0, 512).toLowerCase();
  return /^<!doctype html|^<html|<head|<title|<body/.test(start);
}

/** The machine's word for what went wrong, from an error body, an `ApiError` or an error's text. */
export function extractErrorCode(value: unknown): string | undefined {
  if (typeof value === 'string') {
    const record = parseJsonRecord(value);
    return record && extractErrorCode(record);
  }
  if (typeof value !== 'object' || value === null) return undefined;
  const { code, error_code, detail } = value as Record<string, unknown>;
  const inner = typeof detail === 'object' && detail !== null ? (detail as Record<string, unknown>) : {};
  const found = [code, error_code, inner.code, inner.error_code].find(
    (candidate) => typeof candidate === 'string' && candidate.trim(),
  );
  if (found) return found as string;
  return value instanceof Error ? extractErrorCode(value.message) : undefined;
}

export function parseJsonRecord(text: string): Record<string, unknown> | undefined {
  if (!/^\s*[[{]/.test(text)) return undefined;
  const value = parseReported(text);
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : undefined;
}

function parseReported(text: string): unknown {
  if (!text.trim()) return undefined;
  try {
    return JSON.parse(text);
  } catch (error) {
    reportHandled(error);
    return undefined;
  }
}
