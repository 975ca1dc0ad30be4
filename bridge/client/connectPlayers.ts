import { CHANNEL_NUMBER_LENGTH, type ChannelReport, type LinkOrder, type LinkReport } from '#shared/bridge/playerLinks'
import type { ConnectionCandidate } from '#shared/state/PeerState'

type Handlers = { [Type in LinkOrder['type']]: (order: Extract<LinkOrder, { type: Type }>) => unknown }

/**
 * Connects players with the browser's WebRTC. All decisions are made by the process of `PeerHub`, which listens at this address.
 */
export function connectPlayers(address: string) {
  const socket = new WebSocket(address)
  socket.binaryType = 'arraybuffer'
  // Browsers may garbage-collect connections without a reference.
  const links = new Map<number, RTCPeerConnection>()
  const channels = new Map<number, RTCDataChannel>()
  let lastForeign = 0

  const report = (message: LinkReport | ChannelReport) => socket.send(JSON.stringify(message))

  const orders: Handlers = {
    create({ link, iceServers }) {
      const connection = new RTCPeerConnection({ iceServers })
      links.set(link, connection)
      connection.onconnectionstatechange = async () => {
        if (isStillHopeful(connection)) return
        report({ type: 'state', link, name: 'connectionState', value: connection.connectionState })
        const way = connection.connectionState === 'connected' && (await findWay(connection))
        if (way) report({ type: 'selected', link, ...way })
      }
      connection.onsignalingstatechange = () => report({ type: 'state', link, name: 'signalingState', value: connection.signalingState })
      connection.onicegatheringstatechange = () => {
        if (connection.iceGatheringState === 'complete') report({ type: 'description', link, description: connection.localDescription!.sdp })
        else report({ type: 'state', link, name: 'gatheringState', value: connection.iceGatheringState })
      }
      connection.ondatachannel = ({ channel }) => {
        report({ type: 'channel', link, channel: --lastForeign, label: channel.label })
        hold(lastForeign, channel)
      }
    },
    async describe({ link, offer }) {
      if (offer) await links.get(link)?.setRemoteDescription({ type: 'offer', sdp: offer })
      await links.get(link)?.setLocalDescription()
    },
    accept: ({ link, answer }) => links.get(link)?.setRemoteDescription({ type: 'answer', sdp: answer }),
    end({ link }) {
      links.get(link)?.close()
      links.delete(link)
    },
    open({ link, channel, label }) {
      const connection = links.get(link)
      if (connection) hold(channel, connection.createDataChannel(label))
    },
    text: ({ channel, text }) => send(channel, text),
    close: ({ channel }) => channels.get(channel)?.close(),
  }

  function hold(id: number, channel: RTCDataChannel) {
    channels.set(id, channel)
    channel.binaryType = 'arraybuffer'
    channel.onopen = () => report({ type: 'opened', channel: id })
    channel.onclose = () => {
      channels.delete(id)
      report({ type: 'closed', channel: id })
    }
    channel.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
      if (typeof data === 'string') return report({ type: 'text', channel: id, text: data, waiting: channel.bufferedAmount })
      const message = new Uint8Array(CHANNEL_NUMBER_LENGTH + data.byteLength)
      new DataView(message.buffer).setInt32(0, id)
      message.set(new Uint8Array(data), CHANNEL_NUMBER_LENGTH)
      socket.send(message)
    }
  }

  function send(id: number, message: string | Uint8Array<ArrayBuffer>) {
    const channel = channels.get(id)
    // The data channel to the player may have closed while the message was on its way.
    if (channel?.readyState !== 'open') return
    try {
      channel.send(message as string)
    } catch {
      // With one message missing, the following ones are useless to the other player.
      channel.close()
    }
  }

  socket.onmessage = async ({ data }: MessageEvent<string | ArrayBuffer>) => {
    if (data instanceof ArrayBuffer) return send(new DataView(data).getInt32(0), new Uint8Array(data, CHANNEL_NUMBER_LENGTH))
    const order: LinkOrder = JSON.parse(data)
    try {
      await (orders[order.type] as (order: LinkOrder) => unknown)(order)
    } catch (error) {
      console.warn(error)
      if ('link' in order) report({ type: 'state', link: order.link, name: 'connectionState', value: 'failed' })
    }
  }
  const endAll = () => {
    for (const connection of links.values()) connection.close()
  }
  // The process that ordered the connections has ended.
  socket.onclose = endAll
  // Close the connections when the page ends. Otherwise, the other players would notice the end only after a timeout.
  window.addEventListener('pagehide', endAll)
}

/** Whether a failed connection may still succeed: the other player may not have entered the answer's token yet. */
function isStillHopeful({ connectionState, localDescription, sctp }: RTCPeerConnection) {
  return connectionState === 'failed' && localDescription?.type === 'answer' && sctp?.transport.state === 'new'
}

/** Finds the addresses at both ends of a connection. `RTCIceTransport` would hide those of peer-reflexive candidates. */
async function findWay(connection: RTCPeerConnection) {
  const stats = await connection.getStats()
  const toEnd = (id: string): ConnectionCandidate => {
    const { candidateType: type, address, port } = stats.get(id)
    return { type, address, port }
  }
  const transport = [...stats.values()].find(({ type }) => type === 'transport')
  const pair = stats.get(transport?.selectedCandidatePairId)
  return pair && { local: toEnd(pair.localCandidateId), remote: toEnd(pair.remoteCandidateId) }
}
