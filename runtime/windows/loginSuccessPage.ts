/**
 * HTML page that the user's browser shows after a sign-in. It closes itself after ten seconds.
 * @param body HTML. An element with the id "countdown" shows the remaining seconds
 */
export const getLoginSuccessHTML = (title: string, body: string) => `<!DOCTYPE html>
<html lang="en">
<head>
  <meta charset="UTF-8">
  <meta name="viewport" content="width=device-width, initial-scale=1">
  <title>${title}</title>
  <style>
    body {
      display: flex;
      flex-direction: column;
      align-items: center;
      justify-content: center;
      min-height: 100vh;
      margin: 0;
      background: #f0f0f0;
      font-family: sans-serif;
      text-align: center;
    }
  </style>
</head>
<body>
  <h1>${title}</h1>
  <p>${body}</p>
  <script>
    let seconds = 10
    function show() {
      const countdown = document.getElementById('countdown')
      if (countdown) countdown.textContent = seconds
      if (seconds === 0) window.close()
      else setTimeout(show, 1000)
      seconds--
    }
    show()
  </script>
</body>
</html>
`
