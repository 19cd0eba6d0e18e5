export { clampVisualDepth, DEPTH_INDENT_PX, DepthIndent, MAX_VISUAL_DEPTH, traceDepth } from './depth';
export { NoticeCard } from './NoticeCard';
