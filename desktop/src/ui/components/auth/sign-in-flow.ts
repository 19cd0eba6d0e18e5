/**
 * The steps of signing in, apart from how they look:
 *
 *   email ──▶ code ──▶ signed in          password ──▶ signed in, or ──▶ code
 *     └──▶ password ◀──┘                     └──▶ reset-request ──▶ reset-code ──▶ reset-password ──▶ signed in
 *
 * No token comes here. After a success the back end announces the sign-in, and this screen is replaced.
 */
import { createStore } from 'zustand';
import type { DesktopBridge } from '../../../shared/bridge';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { FirstPartyAuthResult } from '../../../shared/types';
import { desktopBridge } from '../../services/desktop-bridge';

export type SignInStep = 'email' | 'code' | 'password' | 'reset-request' | 'reset-code' | 'reset-password';

/**
 * Serves two purposes: how long a resend has to wait, and how long a login code counts as fresh
 * enough to be used for a password reset. Changing it shifts both.
 */
export const AUTH_CODE_RESEND_COOLDOWN_MS = 60_000;
const CODE_LENGTH = 6;
/**
 * The messages spell out this number and the code length in words of their own, so they have to be
 * changed together.
 */
const MIN_PASSWORD_LENGTH = 8;
const TOO_SHORT = 'Use at least 8 characters for your password.';
const NEW_CODE_SENT = 'New code sent, please check your email inbox.';
const BROWSER_HAS_OPENED = 'Your browser has opened. Finish signing in there.';
const CODE_IS_THERE = 'A code was recently requested. Check your inbox.';

/**
 * What the user types or toggles, and the only part of the state that `change` accepts by type.
 */
interface SignInFields {
  email: string;
  password: string;
  newPassword: string;
  confirmPassword: string;
  code: string;
  showPassword: boolean;
}

interface SignInData extends SignInFields {
  step: SignInStep;
  /** Where Back leads from the password. */
  passwordReturn: 'email' | 'code';
  /**
   * True while a call of the current step is out. Whoever abandons a step must clear it, because
   * the abandoned call no longer will.
   */
  busy: boolean;
  error: string | null;
  notice: string | null;
  /**
   * Milliseconds since the epoch, or null when no code is known to have been sent to the present
   * address.
   */
  loginCodeSentAt: number | null;
  /**
   * Set when the service refuses to send and names a waiting time. The flow takes that as a sign
   * that an earlier code is in the inbox.
   */
  loginRetryUntil: number | null;
  /** "login" when the code in the inbox serves for the reset as well. */
  resetOrigin: 'recovery' | 'login';
  resetCodeSentAt: number | null;
  resetRetryUntil: number | null;
}

export interface SignInFlow extends SignInData {
  change: (fields: Partial<SignInFields>) => void;
  openProvider: (provider: 'google' | 'apple') => Promise<void>;
  sendLoginCode: (resend?: boolean) => Promise<void>;
  submitCode: () => Promise<void>;
  continueWithPassword: () => void;
  submitPassword: () => Promise<void>;
  forgotPassword: () => void;
  requestResetCode: () => Promise<void>;
  submitResetCode: () => Promise<void>;
  resendAuthCode: () => Promise<void>;
  submitNewPassword: () => Promise<void>;
  back: () => void;
}

/** Nothing is on its way to the address. */
const NO_CODE_SENT = { loginCodeSentAt: null, loginRetryUntil: null, resetCodeSentAt: null, resetRetryUntil: null };

const initialData: SignInData = {
  step: 'email',
  passwordReturn: 'email',
  email: '',
  password: '',
  newPassword: '',
  confirmPassword: '',
  code: '',
  showPassword: false,
  busy: false,
  error: null,
  notice: null,
  resetOrigin: 'recovery',
  ...NO_CODE_SENT,
};

/**
 * The later of the two limits wins. A code sent at 1_000_000 may be repeated at 1_060_000, but a
 * retry limit of 1_090_000 pushes that back. With neither known the result is 0, which is long
 * past, so sending is possible at once.
 */
const resendTime = (sentAt: number | null, retryUntil: number | null): number =>
  Math.max(sentAt === null ? 0 : sentAt + AUTH_CODE_RESEND_COOLDOWN_MS, retryUntil ?? 0);

/** When each kind of code may be sent again. */
export const loginResendTime = (state: SignInData) => resendTime(state.loginCodeSentAt, state.loginRetryUntil);
export const resetResendTime = (state: SignInData) => resendTime(state.resetCodeSentAt, state.resetRetryUntil);

type AuthBridge = DesktopBridge['auth'];

/**
 * Each call makes an independent store with its own visit counter. `onLeave` is called when Back
 * is used on the first step.
 */
export function createSignInFlow(onLeave: () => void) {
  return createStore<SignInFlow>()((set, get) => {
    /** Raised where a step is left while it may be busy: what a call of an abandoned step answers is no longer of interest. */
    let visit = 0;

    // Trimmed on reading, not on typing, so the field keeps what the user entered while calls and
    // comparisons get the bare address.
    const email = () => get().email.trim();
    // Clears the notice as well, so an earlier good message doesn't stand beside the error.
    const refuse = (error: string) => set({ error, notice: null });

    /** Nothing when the user has left the step meanwhile. */
    async function runAuthStep(
      call: (auth: AuthBridge) => Promise<FirstPartyAuthResult>,
    ): Promise<FirstPartyAuthResult | null> {
      // A second call is dropped, not queued. The caller gets the same null as for an abandoned
      // step and so leaves the state alone.
      if (get().busy) return null;
      const mine = visit;
      set({ busy: true, error: null, notice: null });
      let result: FirstPartyAuthResult;
      try {
        // If the bridge is missing, this throws inside the try and ends as the general message
        // below, not as an unhandled rejection.
        result = await call(desktopBridge()!.auth);
        // Also replaces an empty error text, so a refusal doesn't pass without a word.
        if (!result.success) result.error ||= 'Authentication failed. Please try again.';
      } catch (error) {
        reportHandled(error);
        result = { success: false, error: 'Something went wrong. Please try again.' };
      }
      // Has to come before the state is touched: a late answer would otherwise clear the `busy` of
      // a newer call and put its error on a step it has nothing to do with.
      if (mine !== visit) return null;
      // Such an answer is unsuccessful but asks for a further step. Its error text is held back,
      // and the caller reads the flags from the returned result.
      const mustConfirm = result.passwordConfirmationRequired || result.emailConfirmationRequired;
      set({ busy: false, error: result.success || mustConfirm ? null : (result.error ?? null) });
      return result;
    }

    // Turns a relative wait into a point in time: 90 seconds at 1_000_000_000 give 1_000_090_000.
    // A wait of 0 gives the present moment, not null, so it still counts as a refusal with a
    // waiting time.
    const waitUntil = (result: FirstPartyAuthResult): number | null =>
      result.retryAfterSeconds === undefined ? null : Date.now() + result.retryAfterSeconds * 1000;

    /** The digits typed, or null after saying what is missing. */
    function typedCode(): string | null {
      const digits = get().code.replace(/\D/g, '');
      if (digits.length === CODE_LENGTH) return digits;
      refuse('Enter the 6-digit verification code.');
      return null;
    }

    // Checks only that something other than spaces was typed; whether it is a valid address is
    // left to the back end.
    function hasEmail(): boolean {
      if (!email()) refuse('Enter your email.');
      return email() !== '';
    }

    // Not awaited, so leaving a step doesn't depend on the back end. A failure is reported but not
    // shown, and a bridge without this method is passed over.
    const cancelReset = () => {
      desktopBridge()
        ?.auth?.cancelPasswordReset?.()
        .catch((error: unknown) => reportHandled(error));
    };

    return {
      ...initialData,

      change: (fields) => {
        // Must be worked out before `set`, while `email()` still gives the old address. Adding a
        // space at the end is no change and keeps the code times. A different address drops them,
        // and Back no longer leads to the code step, which would speak of a code this address
        // hasn't been sent.
        const isOtherAddress = fields.email !== undefined && fields.email.trim() !== email();
        set({ ...fields, ...(isOtherAddress ? { ...NO_CODE_SENT, passwordReturn: 'email' } : {}) });
      },

      openProvider: async (provider) => {
        const mine = visit;
        set({ error: null, notice: null });
        try {
          await desktopBridge()!.auth.openProviderLogin(provider);
          // Opening a provider doesn't make the flow busy, so the user may have moved on or
          // started another call by now. In that case the notice would appear in the wrong place.
          if (mine === visit && !get().busy) set({ notice: BROWSER_HAS_OPENED });
        } catch (error) {
          reportHandled(error);
          refuse(errorText(error, 'Unable to open sign-in. Please try again.'));
        }
      },

      sendLoginCode: async (resend = false) => {
        if (!hasEmail()) return;
        const result = await runAuthStep((auth) => auth.sendEmailCode(email()));
        if (!result) return;
        const retryUntil = waitUntil(result);
        if (result.success) {
          // The old retry limit is dropped, as the new sending time now decides when the next code
          // may go out.
          set({ step: 'code', code: '', loginCodeSentAt: Date.now(), loginRetryUntil: null });
          if (resend) set({ notice: NEW_CODE_SENT });
        } else if (retryUntil !== null) {
          // A refusal with a waiting time still opens the code step, because a code should be in
          // the inbox. The error that `runAuthStep` has just set gives way to a notice. A refusal
          // without a waiting time stays where it is and keeps its error.
          set({ step: 'code', code: '', error: null, notice: CODE_IS_THERE, loginRetryUntil: retryUntil });
        }
      },

      submitCode: async () => {
        const code = typedCode();
        // A password kept from the password step goes along with the code; an empty one is sent as
        // undefined.
        if (code) await runAuthStep((auth) => auth.verifyEmailCode(email(), code, get().password || undefined));
      },

      continueWithPassword: () => {
        const { busy, step } = get();
        if (busy || !hasEmail()) return;
        // Back returns to the code step only if the user came from there; otherwise it leads to
        // the address.
        set({ step: 'password', passwordReturn: step === 'code' ? 'code' : 'email', error: null, notice: null });
      },

      submitPassword: async () => {
        const { password } = get();
        if (!password) return refuse('Enter your password.');
        if (password.length < MIN_PASSWORD_LENGTH) return refuse(TOO_SHORT);
        // The password stays in the state after this call, because `submitCode` needs it if the
        // answer asks for a confirmation by code.
        const result = await runAuthStep((auth) => auth.continueWithPassword(email(), password));
        if (result?.emailConfirmationRequired) {
          // The service has sent the code along with its answer.
          set({ step: 'code', code: '', loginCodeSentAt: Date.now(), loginRetryUntil: null });
        } else if (result?.passwordConfirmationRequired) {
          const { loginCodeSentAt, loginRetryUntil } = get();
          set({ code: '' });
          // Either time means that a code is already on its way, so the user is taken to it.
          // Otherwise one is sent, and `sendLoginCode` changes the step itself; it can run because
          // `runAuthStep` has cleared `busy` by now.
          if (loginCodeSentAt !== null || loginRetryUntil !== null) set({ step: 'code' });
          else await get().sendLoginCode();
        }
      },

      forgotPassword: () => {
        const { loginCodeSentAt, loginRetryUntil } = get();
        const now = Date.now();
        // Both comparisons are strict: a code sent 59 seconds ago is fresh, one sent exactly 60
        // seconds ago is not, unless a retry limit still lies ahead.
        const isCodeFresh =
          (loginCodeSentAt !== null && now - loginCodeSentAt < AUTH_CODE_RESEND_COOLDOWN_MS) ||
          (loginRetryUntil !== null && now < loginRetryUntil);
        cancelReset();
        // This works even during a running password check. Raising the counter makes that call's
        // answer void, so `busy` has to be reset here, or the reset steps would stay locked.
        visit += 1;
        set({ busy: false, password: '', code: '', error: null, notice: null });
        if (!isCodeFresh) return set({ step: 'reset-request' });
        // The login code is used again, so its times are copied and the resend countdown goes on
        // from the original sending instead of starting afresh.
        set({
          step: 'reset-code',
          resetOrigin: 'login',
          resetCodeSentAt: loginCodeSentAt,
          resetRetryUntil: loginRetryUntil,
        });
      },

      requestResetCode: async () => {
        if (!hasEmail()) return;
        const result = await runAuthStep((auth) => auth.requestPasswordReset(email()));
        if (!result) return;
        const retryUntil = waitUntil(result);
        // The new-password fields are emptied too, so nothing from an earlier attempt at a reset
        // is carried over.
        if (result.success) {
          set({
            step: 'reset-code',
            code: '',
            newPassword: '',
            confirmPassword: '',
            showPassword: false,
            resetOrigin: 'recovery',
            resetCodeSentAt: Date.now(),
            resetRetryUntil: null,
          });
        } else if (retryUntil !== null) {
          // Unlike at login, the step stays as it is and the refusal is shown as an error; only
          // the waiting time is noted.
          set({
            error: 'A code was recently requested. Check your inbox or wait to request another.',
            resetRetryUntil: retryUntil,
          });
        }
      },

      submitResetCode: async () => {
        const code = typedCode();
        if (!code) return;
        // A code must be checked by the method that belongs to its kind: one sent for login
        // differs from one sent for recovery, even though both are typed into the same step.
        const result = await runAuthStep((auth) =>
          get().resetOrigin === 'login'
            ? auth.verifyEmailCodeForPasswordReset(email(), code)
            : auth.verifyPasswordResetCode(email(), code),
        );
        if (result?.success) set({ step: 'reset-password', newPassword: '', confirmPassword: '' });
      },

      resendAuthCode: async () => {
        // A repeated code has to be of the same kind as the first, because `submitResetCode` picks
        // its check by the same origin.
        const isLogin = get().resetOrigin === 'login';
        const result = await runAuthStep((auth) =>
          isLogin ? auth.sendEmailCode(email()) : auth.requestPasswordReset(email()),
        );
        if (!result) return;
        const retryUntil = waitUntil(result);
        if (result.success) {
          const resetCodeSentAt = Date.now();
          set({ code: '', notice: NEW_CODE_SENT, resetCodeSentAt, resetRetryUntil: null });
          // A login code sent from here also counts for the login step, so its countdown and the
          // freshness test in `forgotPassword` must know about it.
          if (isLogin) set({ loginCodeSentAt: resetCodeSentAt, loginRetryUntil: null });
        } else if (retryUntil !== null) {
          set({ error: null, notice: CODE_IS_THERE, resetRetryUntil: retryUntil });
          if (isLogin) set({ loginRetryUntil: retryUntil });
        }
      },

      submitNewPassword: async () => {
        const { newPassword, confirmPassword } = get();
        if (newPassword.length < MIN_PASSWORD_LENGTH) return refuse(TOO_SHORT);
        if (newPassword !== confirmPassword) return refuse('Passwords do not match.');
        // Neither address nor code is passed: the back end has to remember the reset it has
        // verified, which is why leaving this step cancels it.
        await runAuthStep((auth) => auth.completePasswordReset(newPassword));
      },

      back: () => {
        const { step, passwordReturn, resetOrigin } = get();
        // Raised before anything else changes, so an answer still under way can't undo the move.
        visit += 1;
        set({ busy: false, error: null, notice: null });
        // The first step has no entry among the targets, so it has to be handled before they are
        // looked up.
        if (step === 'email') return onLeave();
        if (step === 'reset-password') cancelReset();
        // With a login code there was no request step, so both later reset steps lead back to the
        // password; with a recovery code they lead to the request.
        const beforeCode = resetOrigin === 'login' ? 'password' : 'reset-request';
        const targets: Record<Exclude<SignInStep, 'email'>, SignInStep> = {
          code: 'email',
          password: passwordReturn,
          'reset-request': 'password',
          'reset-code': beforeCode,
          'reset-password': beforeCode,
        };
        // A password belongs to the address that it was typed for; the next address must not get it.
        const isReset = step === 'reset-code' || step === 'reset-password';
        // Leaving a reset step discards the code; leaving any other discards the password. Going
        // from the code step to the address therefore also drops a password that was waiting for
        // confirmation.
        set({ step: targets[step], ...(isReset ? { code: '' } : { password: '' }) });
      },
    };
  });
}
