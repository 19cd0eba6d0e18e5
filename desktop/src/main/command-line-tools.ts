import { reportHandled } from '../shared/report-handled';
import { inBackground } from './libs/background';
import { installBundledCliShims, installLocalAgentMcpConfigs } from './libs/kavu-cli';

/** Puts the product's command-line programs where shells and local agent tools find them. */
export async function installCommandLineTools(): Promise<void> {
  try {
    const { shimPaths, binDir } = await installBundledCliShims();
    console.log(`[desktop-cli] Installed CLI shims at ${shimPaths.join(', ')} (bin dir: ${binDir})`);
    const messaging = shimPaths.find((path) => path.includes('kavu-messaging-mcp'));
    if (messaging) {
      inBackground(registerMessaging(messaging), '[desktop-cli] Failed to register Kavu messaging MCP:', 'warn');
    }
  } catch (error) {
    reportHandled(error);
    console.warn('[desktop-cli] Failed to install CLI shims:', error);
  }
}

async function registerMessaging(shimPath: string): Promise<void> {
  const tools = await installLocalAgentMcpConfigs(shimPath);
  if (tools.length > 0) console.log(`[desktop-cli] Registered Kavu messaging MCP for ${tools.join(', ')}`);
}
