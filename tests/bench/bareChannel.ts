import * as library from 'node-datachannel'

// One end of a connection that uses only the WebRTC library. The benchmark of shared games connects two of these processes, to
// compare the launcher with them.

const MESSAGE_SIZE = 64 * 1024
/** Maximum number of bytes that wait in the channel to be sent. */
const MAX_WAITING = 4 * 1024 * 1024

const connection = new library.PeerConnection('bare', { iceServers: [] })
connection.onGatheringStateChange((state) => {
  if (state === 'complete') process.send!(connection.localDescription())
})
let channel: library.DataChannel

function use(opened: library.DataChannel) {
  channel = opened
  let missing = 0
  channel.onMessage((message) => {
    if (typeof message === 'string') missing = Number(message)
    else if ((missing -= (message as Buffer).length) === 0) process.send!('received')
  })
  channel.onOpen(() => process.send!('open'))
}
connection.onDataChannel(use)

process.on('message', (message: 'begin' | number | { sdp: string; type: library.DescriptionType }) => {
  if (message === 'begin') use(connection.createDataChannel('bytes'))
  else if (typeof message === 'number') send(message)
  else connection.setRemoteDescription(message.sdp, message.type)
})

function send(size: number) {
  const bytes = Buffer.alloc(MESSAGE_SIZE, 'bare')
  channel.sendMessage(`${size}`)
  const goOn = () => {
    while (size > 0 && channel.bufferedAmount() < MAX_WAITING) {
      channel.sendMessageBinary(bytes.subarray(0, size))
      size -= MESSAGE_SIZE
    }
  }
  channel.setBufferedAmountLowThreshold(MAX_WAITING / 2)
  channel.onBufferedAmountLow(goOn)
  goOn()
}

process.send!('ready')
