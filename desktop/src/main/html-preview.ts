import { bridge } from '../platform';
import { HTML_PREVIEW_URL } from '../shared/constants';

/**
 * Shows the HTML text that the page sends to it. A frame that is given the text itself would be under the page's policy,
 * which refuses the scripts in it; this one has nothing of the page, neither its origin nor its rights.
 */
const PREVIEW = `<!doctype html>
<script>
  addEventListener('message', ({ data }) => {
    document.open();
    document.write(data);
    document.close();
  }, { once: true });
</script>`;

export const serveHtmlPreview = (): void =>
  bridge.serveFrame(HTML_PREVIEW_URL, PREVIEW, { 'Content-Security-Policy': 'sandbox allow-scripts' });
