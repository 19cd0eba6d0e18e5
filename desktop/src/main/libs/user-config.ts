/** The computer whose folder holds the user's own settings: each account names one. */
import { singleFlight } from '../../shared/async';
import { reportHandled } from '../../shared/report-handled';
import { trimmed } from '../../shared/values';
import { currentUserId } from './auth';
import { getUserConfig, type UserConfig, updateUserConfig } from './backend-client';
import { getMachineId } from './system-info';
import { buildUserRootWorkspaceId } from './user-root-workspace';
import { checkWorkspaceReachability } from './workspace-reachability';

const TAG = '[user-config]';

/**
 * A missing config is taken like one that names no machine, so callers have a single test: an
 * empty result means none.
 */
const machineOf = (config: UserConfig | null | undefined): string => trimmed(config?.default_user_scope_machine_id);

const takeThisMachine = (): Promise<UserConfig> => updateUserConfig({ default_user_scope_machine_id: getMachineId() });

/**
 * Keyed by user id, so a repair under way for one account is not shared with a caller who is
 * signed in to another.
 */
const repairs = singleFlight<string, UserConfig>();

/** Makes this computer the one when the account names none; callers that come meanwhile share the repair. */
export async function repairDefaultUserScopeMachineIdIfMissing<Config extends UserConfig | null | undefined>(
  config: Config,
): Promise<Config | UserConfig> {
  // The user is looked up only when the config names no machine. Null therefore stands for two
  // cases, nothing to repair and nobody signed in, and both hand the config back as it came.
  const userId = machineOf(config) ? null : await currentUserId();
  if (!userId) return config;
  return repairs(userId, async () => {
    // The caller's config may be out of date by now. Reading it again keeps a machine that was
    // named in the meantime from being overwritten by this one.
    const fresh = await getUserConfig();
    if (machineOf(fresh)) return fresh;
    const repaired = await takeThisMachine();
    console.log(`${TAG} Set default_user_scope_machine_id from desktop machine`);
    return repaired;
  });
}

const short = (machineId: string): string => `${machineId.slice(0, 8)}...`;

/** Also takes the place of a computer that can't be reached any more. Never fails. */
export async function ensureDefaultUserScopeMachineId(): Promise<void> {
  try {
    const configured = machineOf(await repairDefaultUserScopeMachineIdIfMissing(await getUserConfig()));
    const userId = await currentUserId();
    // Without a configured machine or a user there is nothing to check, and this computer needs no
    // check of itself. A repair that has just named this machine ends here too.
    if (!configured || configured === getMachineId() || !userId) return;
    const reachability = await checkWorkspaceReachability(buildUserRootWorkspaceId(userId, configured));
    if (reachability === 'reachable') {
      console.log(
        `${TAG} default_user_scope_machine_id points to different but reachable machine (${short(configured)}), keeping`,
      );
    } else if (reachability === 'unknown') {
      // Doubt is not taken for absence: replacing the machine now could move the settings away
      // from a computer that still works.
      console.warn(
        `${TAG} Could not confirm reachability for configured machine (${short(configured)}); keeping existing default_user_scope_machine_id`,
      );
    } else {
      await takeThisMachine();
      console.log(
        `${TAG} Repaired default_user_scope_machine_id (configured machine unreachable): ${short(configured)} → ${short(getMachineId())}`,
      );
    }
  } catch (error) {
    // Failures of the lookups, the check and the update all end here, so a caller needs no catch
    // of its own.
    reportHandled(error);
    console.warn(`${TAG} Failed to ensure default_user_scope_machine_id:`, error);
  }
}
