/** Binds a browser sign-in to the one attempt that this process began, so that no other answer becomes a session. */
export interface LoginCallback {
  accessToken: string;
  refreshToken: string;
  state?: string;
}

export class LoginAttempt {
  private current: { state: string; begunAt: number } | null = null;

  /** The random source must give texts that nobody can guess. */
  constructor(
    private readonly randomId: () => string,
    private readonly lifetimeMs: number,
  ) {}

  /** Begins an attempt in place of an earlier one and gives the state that its answer must carry. */
  begin(): string {
    const state = this.randomId();
    this.current = { state, begunAt: Date.now() };
    return state;
  }

  /**
   * False for an answer that was not asked for, came too late or lacks a token. Otherwise the attempt is over and
   * the session handed on; completes, or fails, with that.
   */
  async accept(
    { accessToken, refreshToken, state }: LoginCallback,
    onAccept: (accessToken: string, refreshToken: string) => Promise<void> | void,
  ): Promise<boolean> {
    const attempt = this.current;
    if (!attempt || state !== attempt.state || !accessToken.trim() || !refreshToken.trim()) return false;
    if (Date.now() - attempt.begunAt >= this.lifetimeMs) return false;
    this.current = null;
    await onAccept(accessToken, refreshToken);
    return true;
  }

  /** Ends the attempt that was begun with the state, or whichever is current. */
  cancel(state?: string): void {
    if (state === undefined || this.current?.state === state) this.current = null;
  }
}

/** Reads a `kavu://auth-callback` link. Fails when it is no address; what it lacks is empty. */
export function parseLoginCallback(url: string): LoginCallback {
  const { searchParams } = new URL(url);
  return {
    accessToken: searchParams.get('access_token') ?? '',
    refreshToken: searchParams.get('refresh_token') ?? '',
    state: searchParams.get('state') ?? undefined,
  };
}
