import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { AppEntry } from './AppEntry';
import { ErrorBoundary } from './components/shared/ErrorBoundary';
import { TooltipProvider } from './components/shared/Tooltip';
import { installErrorReporting } from './services/diagnostics';
import './styles.css';

installErrorReporting();

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <ErrorBoundary>
      <TooltipProvider>
        <AppEntry />
      </TooltipProvider>
    </ErrorBoundary>
  </StrictMode>,
);
