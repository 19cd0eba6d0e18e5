/** The product's command-line programs. This version ships none, so there are no shims to install. */
export const getBundledKavuCliPath = (): string | null => null;

export async function installBundledCliShims(): Promise<{ shimPaths: string[]; binDir: string } | null> {
  return null;
}

export async function installLocalAgentMcpConfigs(_shimPath: string): Promise<string[]> {
  return [];
}
