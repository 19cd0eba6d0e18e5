/*
 * Lists MCP servers in an `ExtensionSection`, with rows that show what `describeServer` makes of a
 * configuration. `mcpScope`, `agentSlug` and `workspaceId` become one `target`; with it there is
 * an add dialog, and servers whose own scope equals its scope can be removed. Both changes end in
 * `onChanged`, as the list itself comes in as a prop.
 */
import type { McpEntry } from '../../../shared/types';
import { removeMcpServer } from '../../services/extensions';
import { Chip } from '../sidebar/Chip';
import { AddMcpServerDialog } from './AddMcpServerDialog';
import { ExtensionRow } from './ExtensionRow';
import { ExtensionSection, type SectionLook } from './ExtensionSection';
import { RowRemoveButton } from './RowRemoveButton';

interface MCPServersSectionProps extends SectionLook {
  mcpServers: readonly McpEntry[];
  /** Names of those that are switched on; all are without it. */
  enabledNames?: ReadonlySet<string>;
  onToggle?: (name: string, isOn: boolean) => void;
  /** The level whose servers can be added and removed here; without it none can. */
  mcpScope?: string;
  agentSlug?: string;
  /** The project whose level it is. */
  workspaceId?: string;
  /** After one was added or removed: the list is to be loaded again. */
  onChanged?: () => void;
}

/**
 * An entry without a scope, or with an empty one, counts as `agent`.
 */
const scopeOf = ({ scope }: McpEntry): string => scope || 'agent';
const nameOf = ({ name }: McpEntry): string => name;

/** Outside tools that agents can reach. */
export function MCPServersSection(props: MCPServersSectionProps) {
  const { mcpServers, enabledNames, onToggle, mcpScope, agentSlug, workspaceId, onChanged, ...look } = props;
  const target = mcpScope === undefined ? undefined : { scope: mcpScope, agentSlug, workspaceId };
  return (
    <ExtensionSection
      look={look}
      title="MCP"
      items={mcpServers}
      scopeOf={scopeOf}
      keyOf={nameOf}
      enabled={enabledNames}
      onToggle={onToggle}
      counted="configured"
      defaultHint={
        <>
          No MCP servers configured. Add servers to <code>.kavu/.mcp.json</code>.
        </>
      }
      row={({ name, scope, config }, frame) => {
        // `streamable_http` is shortened to `http` for the chip alone; the address is looked up by
        // the full name.
        const { transport, address, description } = describeServer(config);
        return (
          <ExtensionRow
            frame={frame}
            name={name}
            title={name}
            detail={
              (address || description) && (
                <>
                  {address && (
                    <span className="block truncate" title={address}>
                      {address}
                    </span>
                  )}
                  {description && (
                    <span className="line-clamp-2" title={description}>
                      {description}
                    </span>
                  )}
                </>
              )
            }
            end={
              <div className="flex h-6 items-center gap-2">
                <Chip>{transport === 'streamable_http' ? 'http' : transport}</Chip>
                {target && scope === target.scope && (
                  <RowRemoveButton
                    what={`server ${name}`}
                    remove={() => removeMcpServer(target, name)}
                    onRemoved={onChanged}
                  />
                )}
              </div>
            }
          />
        );
      }}
      add={
        target && {
          label: 'Add',
          dialog: (dialog) => <AddMcpServerDialog {...dialog} target={target} onAdded={onChanged} />,
        }
      }
    />
  );
}

/** How a server is reached. Its configuration may be written by hand, or by another program. */
function describeServer({ transport: stated, command, args, url, description }: McpEntry['config']) {
  // A stated transport wins. Without one, a `url` gives `sse` even if there is a `command` too, a
  // `command` alone gives `stdio`, and neither gives `unknown`.
  const transport = String(stated || (url ? 'sse' : command ? 'stdio' : 'unknown'));
  // A `Map` and not a plain object, as the transport can be any text: `constructor` finds nothing
  // here, but would find an inherited member there. The command `npx` with the args `-y` and `pkg`
  // gives `npx -y pkg`; args that aren't a list are left out.
  const addresses: ReadonlyMap<string, unknown[]> = new Map([
    ['sse', [url]],
    ['streamable_http', [url]],
    ['http', [url]],
    ['stdio', [command, ...(Array.isArray(args) ? args : [])]],
  ]);
  // What is missing becomes empty text, so the row can leave out its line, and the whole detail if
  // both are empty. An unknown transport has no address.
  return {
    transport,
    address: (addresses.get(transport) ?? []).map((part) => String(part ?? '')).join(' '),
    description: typeof description === 'string' ? description.trim() : '',
  };
}
