/*
 * Serves a page whose script passes messages between the page around it and two WebSocket servers.
 * Requests enter through fn_SendRequestFromHTML5 and leave on one of the sockets; what arrives is
 * collected in stream, cut into frames by length and posted to the parent page. A frame is the
 * byte 2, five digits for the length and the text, so a part of a frame waits for the rest. The
 * script is a template literal, so its backslashes are doubled to reach the browser as single
 * ones.
 */
import { html, type Pages, type World } from '../types';

/**
 * The page that holds the connections for a browser without WebSocket. This one has WebSocket itself: it logs
 * on with the session of the first request, follows lost servers three times, and then gives up.
 */
const script = (world: World) => `
  const servers = {
    1: { port: ${world.interactivePort}, logOn: 255 },
    2: { port: ${world.broadcastPort}, logOn: 101 },
  };
  let session;

  function fn_SendRequestFromHTML5(request) {
    if (!session) {
      session = /\\|4=([^|]*)/.exec(request)[1];
      connect(1);
      connect(2);
    }
    const isKeepAlive = request.includes('|64=1000|');
    send(servers[isKeepAlive ? 1 : 2].socket, request);
  }

  function connect(server, tries = 0) {
    const { port, logOn } = servers[server];
    const socket = new WebSocket('ws://' + location.hostname + ':' + port);
    let stream = '';
    let wasOpen = false;
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => {
      wasOpen = true;
      send(socket, '64=' + logOn + '|4=' + session);
    };
    socket.onmessage = ({ data }) => {
      stream += new TextDecoder('latin1').decode(data);
      for (let end; stream.length >= (end = 6 + Number(stream.slice(1, 6))); stream = stream.slice(end))
        for (const message of stream.slice(6, end).split(/\\x02|\\|(?=63=)/))
          if (message) tell(message.includes('|64=102|') ? message + '|T=' + server : message);
    };
    socket.onclose = () => {
      tell('63=DX3.0|64=' + (wasOpen ? 'SD' : tries < 3 ? 'RC' : 'MC') + '|T=' + server);
      if (wasOpen) connect(server);
      else if (tries < 3) setTimeout(connect, 100, server, tries + 1);
    };
    servers[server].socket = socket;
  }

  function send(socket, text) {
    if (socket.readyState === 1) socket.send('\\x02' + String(text.length).padStart(5, '0') + text);
  }

  function tell(text) {
    parent.postMessage(text, location.origin);
  }
`;

/**
 * The script is built anew for each request, with the ports of the world that answers it.
 */
export const pages: Pages = {
  'GET /Trading/communicator/Communicator': ({ world }) => html(`<script>${script(world)}</script>`),
};
