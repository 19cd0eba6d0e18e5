import { bridge } from '../platform';
import { HTML_PREVIEW_URL, STRANGERS_PAGE_URL } from '../shared/constants';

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

/** A document cannot be kept from going elsewhere, and taking along what it holds, except by the one around it. */
const STRANGERS_PAGE = `<!doctype html>
<style>html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0 }</style>
<body>
<script>
  let frame;
  addEventListener('message', ({ source, data }) => {
    if (frame) {
      if (source === frame.contentWindow) parent.postMessage(data, '*');
      return;
    }
    frame = document.createElement('iframe');
    frame.sandbox = 'allow-scripts';
    frame.csp = data.policy;
    frame.srcdoc = data.html;
    document.body.append(frame);
  });
</script>`;

export function serveHtmlPreview(): void {
  bridge.serveFrame(HTML_PREVIEW_URL, PREVIEW, { 'Content-Security-Policy': 'sandbox allow-scripts' });
  bridge.serveFrame(STRANGERS_PAGE_URL, STRANGERS_PAGE, {
    'Content-Security-Policy': "sandbox allow-scripts; frame-src 'none'; form-action 'none'; webrtc 'block'",
  });
}
