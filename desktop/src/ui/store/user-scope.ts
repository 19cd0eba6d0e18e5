import { newestByKey } from '../../shared/async';
import { registerUserReset } from './user-reset';

/** Keeps the answers that a store waits for from whoever signs in meanwhile. */
export interface UserScope {
  /** `const isSame = user.same(); await …; if (!isSame()) return;` */
  same: () => () => boolean;
  /** The same, and false too once another request of that kind has begun. */
  newest: (kind?: string) => () => boolean;
  /** What is shown now is newer than the answer to any request of that kind so far. */
  overtake: (kind?: string) => void;
  /** Stands for the present user, as a key of what only they may share. */
  owner: () => object;
  /** Resets the store for the same user. */
  reset: () => void;
}

/** The work of one store. Made beside it, with what empties it: `const user = userScope(() => set(initialData))`. */
export function userScope(empty: () => void): UserScope {
  const requests = newestByKey<string>();
  let owner = {};
  const reset = () => {
    owner = {};
    requests.forget();
    empty();
  };
  registerUserReset(reset);
  return {
    same: () => {
      const mine = owner;
      return () => mine === owner;
    },
    newest: (kind = '') => requests.begin(kind),
    overtake: (kind = '') => void requests.begin(kind),
    owner: () => owner,
    reset,
  };
}
