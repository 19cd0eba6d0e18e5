export { ToolUseCard, type ToolUseCardProps } from './ToolUseCard';
export { useToolData } from './useToolData';
