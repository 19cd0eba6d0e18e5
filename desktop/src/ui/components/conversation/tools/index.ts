export { ToolCard, type ToolCardProps, ToolUseCard } from './ToolCard';
export { useToolData } from './useToolData';
