/*
 * Collects the settings of an MCP server and adds it to the given target under its trimmed name.
 * The transport decides which fields are shown, which of them is required and what the
 * configuration contains: a command with arguments for stdio, an address for the others. AddDialog
 * drives the submission, and the configuration is built from the form only when it calls `add`.
 */
import { useState } from 'react';
import { addMcpServer, type ExtensionTarget } from '../../services/extensions';
import { AddDialog } from './AddDialog';
import { ChoiceGroup } from './ChoiceGroup';
import type { SectionDialogProps } from './ExtensionSection';
import { Field } from './Field';
import { Input } from './Input';
import { OptionalLabel } from './OptionalLabel';
import { Textarea } from './Textarea';

/**
 * Limits the text area and is applied again when the configuration is built.
 */
const MCP_DESCRIPTION_MAX_LENGTH = 500;

const transports = [
  { value: 'stdio', label: 'STDIO' },
  { value: 'streamable_http', label: 'HTTP' },
  { value: 'sse', label: 'SSE' },
] as const;

type Transport = (typeof transports)[number]['value'];

/**
 * The cast keeps the field typed as one of the transports; without it the state would take any
 * string.
 */
const empty = { name: '', description: '', transport: 'stdio' as Transport, command: '', args: '', url: '' };

interface AddMcpServerDialogProps extends SectionDialogProps {
  target: ExtensionTarget;
  onAdded?: () => void;
}

export function AddMcpServerDialog({ target, ...dialog }: AddMcpServerDialogProps) {
  const [form, setForm] = useState(empty);
  // Only the fields of the chosen transport are tested and sent. Text typed for the other one
  // stays in the form, so switching back brings it up again.
  const isProgram = form.transport === 'stdio';
  // Yields the value and change handler that a text field needs, ready to be spread into it. The
  // transport is left out since its control reports a value, not an event.
  const bind = (field: 'name' | 'description' | 'command' | 'args' | 'url') => ({
    value: form[field],
    onChange: ({ target }: { target: { value: string } }) => setForm({ ...form, [field]: target.value }),
  });
  return (
    <AddDialog
      {...dialog}
      title="Add MCP Server"
      submitLabel="Add Server"
      isReady={form.name.trim() !== '' && (isProgram ? form.command : form.url).trim() !== ''}
      add={() => addMcpServer(target, form.name.trim(), serverConfig(form))}
      onReset={() => setForm(empty)}
    >
      <Field label="Server Name">
        <Input placeholder="e.g. github, filesystem, slack" {...bind('name')} />
      </Field>
      <Field
        label={<OptionalLabel text="Description" />}
        hint="This is shown to the LLM when it chooses an MCP server."
      >
        <Textarea
          placeholder="What should the agent use this MCP server for?"
          maxLength={MCP_DESCRIPTION_MAX_LENGTH}
          className="max-h-32 min-h-14"
          {...bind('description')}
        />
      </Field>
      <ChoiceGroup
        inline
        label="Transport"
        choices={transports}
        value={form.transport}
        onChange={(transport) => setForm({ ...form, transport })}
      />
      {isProgram ? (
        <>
          <Field label="Command">
            <Input placeholder="e.g. npx, uvx, node" {...bind('command')} />
          </Field>
          <Field label={<OptionalLabel text="Arguments" note="space-separated" />}>
            <Input placeholder="e.g. server.js --read-only" {...bind('args')} />
          </Field>
        </>
      ) : (
        <Field label="Server URL">
          <Input placeholder="e.g. https://tools.example.com/mcp" {...bind('url')} />
        </Field>
      )}
    </AddDialog>
  );
}

/**
 * Arguments are split at white space, with quotes having no meaning: "server.js  --read-only"
 * gives two entries, and an empty field gives an empty list because the filter drops the blank
 * piece. The description is trimmed before it is cut, and an empty one leaves its key out
 * altogether. The name stays behind in `form`, as it is passed to addMcpServer separately.
 */
function serverConfig({ transport, command, args, url, ...form }: typeof empty): object {
  const description = form.description.trim().slice(0, MCP_DESCRIPTION_MAX_LENGTH);
  return {
    transport,
    ...(transport === 'stdio'
      ? { command: command.trim(), args: args.split(/\s+/).filter(Boolean) }
      : { url: url.trim() }),
    ...(description && { description }),
  };
}
